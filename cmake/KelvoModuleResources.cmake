# Puts resources (images, templates, cursors, version texts) into a section of a module file.
