#pragma once
// The commands of a sketch that first ask for something.

class CDPKTestDoc;

// Of the object or constraint that is selected.
void EditProperties(CDPKTestDoc& sketch);
void AskForConstraint(CDPKTestDoc& sketch);
void AskForRigidSet(CDPKTestDoc& sketch);
void AskForShake(CDPKTestDoc& sketch);
