#pragma once
// Commands of the PERT chart and its boxes that no other window has.

enum PERTCommand : int {
    cmdShowRootJob = 32926,
    cmdShowKey = 32986,
    cmdAddJobHere = 32928,
    cmdAddConstraintHere = 32939,
    cmdBack = 32946,
    cmdNext = 32947,
    cmdSubdiagram = 32943,
    cmdToggleNestedJobs = 32941,
    cmdHideBox = 32924,
    cmdMoveBox = 32927,
    cmdStatementProperties = 32930,
    cmdDeleteStatement = 32936,
    cmdDetachLinkedJob = 32929,
    cmdFirstLayouter = 40000,
    cmdFirstLinkClass = 40100,
    cmdLastLinkClass = 40199,
    cmdFirstLevelUp = 40500,
    cmdLastLevelUp = 40999,
};
