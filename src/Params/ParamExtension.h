#pragma once

#include "Resources/ResUser.h"
#include "XML/XMLable.h"

namespace kvKelvoV13_1_0_186 {

/// What a parameter can carry beyond its value: a meter, a menu, images, a matrix, movable markers. The
/// parameter's description names the class; the object reads the rest of that element itself.
class KELVO_API KCParamExtension : public CXMLable, public RM::KCResContainerUser {
public:
    /// What an extension keeps for each setup; the parameter owns these.
    class KELVO_API Data {
    public:
        virtual ~Data() = default;
        virtual Data* CreateCopy() const = 0;
        /// A target of another class is left alone.
        virtual void CopyContent(Data* target) const = 0;
    };

    explicit KCParamExtension(KTResContainerType*& container) : RM::KCResContainerUser(container) {}

    /// A new object with the same settings; the caller owns it.
    virtual KCParamExtension* CreateCopy() const = 0;
    virtual void SetDataPtr(Data* data) { dataPtr = data; }
    virtual Data* GetDataPtr() const { return dataPtr; }
    /// New data for one setup, the caller's; null when the extension keeps none.
    virtual Data* CreateData() const { return nullptr; }

protected:
    Data* dataPtr = nullptr; ///< what the extension works on now
};

} // namespace kvKelvoV13_1_0_186
