#pragma once

// The interfaces of the project model and its session by name, for headers that only refer to them.

template <class I>
class IQXContainer;
template <class I>
class IQXObjectContainer;

class IQXArg;
class IQXBreak;
class IQXClass;
class IQXClassSlot;
class IQXComponent;
class IQXCompound;
class IQXDiscrete;
class IQXDiscreteUsage;
class IQXEnum;
class IQXEnumValue;
class IQXJob;
class IQXObject;
class IQXParam;
class IQXParameter;
class IQXProfile;
class IQXProject;
class IQXProperty;
class IQXQuantity;
class IQXQuantityUsage;
class IQXResource;
class IQXResourcePool;
class IQXResourceUsage;
class IQXSession;
class IQXSlot;
class IQXSolution;
class IQXSolutionUsage;
class IQXSolutionValue;
class IQXStatement;
class IQXStatementClass;
class IQXStruct;
class IQXVariable;

// The parameters of a provider or session.
using IQXParams = IQXContainer<IQXParam>;

class IQXEObject;
class TIValue;
class TUid;
class dstring;
