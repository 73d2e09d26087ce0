/*
 * Wraps a graph item so that a test can fill it from XML text, give it points and get its
 * description back as text. The template derives from the item, so its calls reach the item's own
 * methods directly. Neither a plug-in nor a GUI is needed.
 */
#pragma once

#include "Drawing/GraphData.h"
#include "support/StreamRecords.h"
#include "support/XMLText.h"

#include <initializer_list>
#include <string>

/// A graph item in a rectangle of 200 by 100 pixels, without resources.
template <class Item> struct DrawItemCase : Item {
    explicit DrawItemCase(const char* description = nullptr) : Item(s_NoContainer) {
        // Top, left, bottom, right: 100 high and 200 wide.
        this->SetDrawableRect({0, 0, 100, 200});
        if (description) Read(description);
    }
    void Read(const char* description) {
        const XML::CXMLElement element = XMLText::Element(description);
        this->ReadFromXML(&element);
    }
    void ReadForGUI(const std::string& content) {
        const XML::CXMLElement element =
            XMLText::Element(("<ParamDependantGraphWin>" + content + "</ParamDependantGraphWin>").c_str());
        this->ReadFromXMLForGUI(&element);
    }
    std::string Written() const {
        XML::CXMLElement element("DrawClass");
        this->WriteToXML(&element);
        return XMLText::Text(element);
    }
    // The graph data is untyped memory, so Point must be the item's own point type. Resizing comes
    // first, to make room for the copy.
    template <class Point> void SetPoints(std::initializer_list<Point> points) {
        this->ResizeGraph(static_cast<unsigned int>(points.size()));
        std::ranges::copy(points, static_cast<Point*>(this->GetGraphData()));
    }

private:
    // Static, because the base class is constructed before any member of this object would be.
    static inline KTResContainerType* s_NoContainer = nullptr;
};
