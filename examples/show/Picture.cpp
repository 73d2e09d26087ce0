/*
 * Renders a finished stream of drawing instructions into an image as large as the stream's frame,
 * then writes it as a PNG. A drawing error is returned as it is and leaves no file; any failure of
 * cairo's writing becomes eFMWriteFailed.
 */
#include "Picture.h"

#include "CairoEngine.h"

int SavePicture(kvGS::KCGraphicStreamBinaryWriter& drawn, const FM::KCStPath& file) {
    char* const stream = static_cast<char*>(drawn.GetStreamMemObj().GetPtr());
    kvGS::SGSSize size;
    kvGS::KCGraphicStreamEngineBase::GetStreamFrameSize(stream, size);
    cairo_surface_t* const picture = cairo_image_surface_create(CAIRO_FORMAT_RGB24, size.w, size.h);
    cairo_t* const context = cairo_create(picture);
    int error = CairoEngine().Draw(context, stream);
    cairo_destroy(context);
    if (!error && cairo_surface_write_to_png(picture, file.GetNativePathString().c_str()) != 0)
        error = eFMWriteFailed;
    cairo_surface_destroy(picture);
    return error;
}
