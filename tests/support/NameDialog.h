#pragma once

#include "Algorithm/Algorithm.h"
#include "Resources/ResourceManager.h"

#include <gtest/gtest.h>
#include <utility>

/// While it lives, the plug-in has the dialog that asks for a name, and no other resources.
class NameDialog {
public:
    explicit NameDialog(cALGORITHM& plugin) : m_Container(plugin.ResourceContainer()) {
        const FM::KCStPath module(KELVO_TEST_MODULES "/dialogs.dll");
        EXPECT_EQ(RM::OpenResContainer(module, 0, m_Dialogs, 0), 0);
        m_Own = std::exchange(m_Container, m_Dialogs);
    }
    ~NameDialog() {
        m_Container = m_Own;
        RM::CloseResContainer(m_Dialogs);
    }
    NameDialog(const NameDialog&) = delete;
    NameDialog& operator=(const NameDialog&) = delete;

private:
    KTResContainerType*& m_Container;
    KTResContainerType *m_Dialogs = nullptr, *m_Own = nullptr;
};
