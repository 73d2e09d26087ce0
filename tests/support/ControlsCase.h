#pragma once

#include "Drawing/GraphData.h"
#include "support/InputGUI.h"
#include "support/StreamRecords.h"
#include "support/XMLText.h"

#include <string>

/// A running instance with the parameters "Mode", of 11 states, "Level" and "Depth", and a GUI for controls
/// that turn them.
struct ControlsCase {
    static constexpr size_t kMode = 0, kLevel = 1, kDepth = 2;

    ControlsCase() {
        instance.Start(2);
        gui = std::make_unique<InputGUI>(instance);
        plugin.SetGUIPointer("Primary", gui.get());
    }
    ~ControlsCase() {
        gui->Dispose();
        plugin.SetGUIPointer("Primary", nullptr);
    }

    /// Usually 100 by 50, at (100, 200). `description` is what its "Class" has.
    template <class T>
    T& Add(size_t param, std::initializer_list<ERegisterType> gestures, const std::string& description = "",
           const KURect<short>& rect = {200, 100, 250, 200}) {
        T& control = gui->Add<T>("Control", rect);
        const XML::CXMLElement element = XMLText::Element(("<Class>" + description + "</Class>").c_str());
        control.ReadFromXMLWithAlgSelf(&element, &plugin);
        if (gestures.size() != 0) gui->Register(control, param, gestures);
        control.FinishCreate();
        return control;
    }

    double State(size_t param) const { return plugin.GetParamState(param); }
    void SetState(size_t param, double state) { Send(plugin.UpdateParamState(param, state, false)); }
    /// The controls show their parameters.
    void Idle() {
        plugin.RefreshAllParams();
        plugin.DoIdle(3);
    }
    void Send(KTBuffers* chain) { gui->ExecuteAndDisposeBuffer(chain); }

    /// Replaces the graph data of the parameter by one number.
    void SetGraph(size_t param, int number) {
        KCGraphData<int> graph(instance.container);
        graph.ResizeGraph(1);
        *static_cast<int*>(graph.GetGraphData()) = number;
        plugin.GetParam(param)->SetGraphDataObject(graph);
    }

    /// What the control's "Class" holds when it is written.
    std::string Written(const KCGUIControl& control) const {
        XML::CXMLElement element("Class");
        return XMLText::Text(*control.WriteToXMLWithAlgSelf(&element, &plugin));
    }
    /// The ids of the images that it draws, with a blank behind each.
    std::string Images(KCGUIControl& control) const {
        kvGS::KCGraphicStreamBinaryWriter writer;
        control.GetDrawInstructions(writer);
        const StreamRecords records(writer);
        std::string ids;
        for (size_t i = 0; i < records.size(); ++i)
            if (records.As<kvGS::SGSCommandHeader>(i).code == kvGS::eDrawImage)
                ids += std::to_string(records.As<kvGS::SGSDrawImage>(i).ResID) + ' ';
        return ids;
    }

    TestInstance instance{R"(<Params>
        <Parameter Name="Mode"><Scale><ScaleType>toggle</ScaleType><Resolution>11</Resolution></Scale></Parameter>
        <Parameter Name="Level"><Scale><ScaleType>linear</ScaleType><Maximum>100</Maximum>
            <Resolution>0.1</Resolution></Scale><DisplayFunction>DisplayFloat1</DisplayFunction></Parameter>
        <Parameter Name="Depth"><Scale><ScaleType>linear</ScaleType><Maximum>100</Maximum>
            <Resolution>0.1</Resolution></Scale></Parameter></Params>)"};
    TestPlugin& plugin = *instance.plugin;
    std::unique_ptr<InputGUI> gui;
};
