// What project windows print.

#include "scheduler/ui/tests/support/Multiview.h"

#include <QPainter>
#include <QPrinter>

// However the pages are cut, each job's time stands on paper once.
TEST_F(Multiview, TheWholePlanIsPrinted) {
    constexpr int count = 90, length = 3, late = 10; // jobs that have been moved beyond the plan's end
    for (int i = 0; i < count; ++i)
        addTimed(("Step" + std::to_string(i)).c_str(), iint(i * length), iint((i + 1) * length), iint(length));
    // The plan ends at (90 - 10) * 3 = 240, but the last job at 270, so ten jobs lie beyond the
    // end and still have to be printed.
    project->getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(iint((count - late) * length)));
    addTimed("Before", iint(-50), iint(-48), iint(2)); // no chart shows that time
    // A selection and a scrolled chart give the window a state that printing could disturb, which
    // the pictures before and after would show.
    frame->selectRow(JobsRow, 2);
    frame->setTimePosition(7);
    settle();
    const QImage before = frame->grab().toImage();

    QPrinter printer;
    printer.setOutputFileName(file("plan.pdf"));
    printer.setResolution(200);
    ASSERT_TRUE(table().IsPrintable());
    const int pages = chart().GetPageCount(printer);
    EXPECT_GT(pages, 3);
    double bars = 0, scale = 0;
    for (int number = 1; number <= pages; ++number) {
        // The pages are painted into images of the printer's page size, where the pixels of the
        // bars can be counted. The printer itself just supplies the measures.
        QImage page(printer.pageRect(QPrinter::DevicePixel).size().toSize(), QImage::Format_RGB32);
        page.fill(Qt::white);
        QPainter painter(&page);
        chart().OnPrint(painter, printer, number);
        painter.end();
        // Counts the lines of the page that contain the ruler's colour. Divided by the ruler's
        // height in the window, this gives the scale of the print.
        int ruler = 0;
        for (int y = 0; y < page.height(); ++y) {
            // In Format_RGB32 each pixel is a QRgb with full alpha, as in the value of
            // QColor::rgb(), so the two can be compared directly.
            const auto* line = reinterpret_cast<const QRgb*>(page.constScanLine(y));
            const auto countOf = [&](const QColor& colour) {
                return std::count(line, line + page.width(), colour.rgb());
            };
            bars += double(countOf(barBody));
            ruler += countOf({255, 255, 128}) > 0;
        }
        // The value of the last page is the one used below, which relies on all pages having the
        // same scale.
        scale = double(ruler) / frame->getScale().getRulerHeight();
    }
    // A bar is five pixels lower than its row in the window, and both measures grow with the
    // scale.
    const double cell = frame->getAxis().cellWidth * scale, height = (frame->getRowHeight() - 5) * scale;
    // The jobs take 90 * 3 = 270 units of time and the project's bar 240, together (180 - 10) * 3
    // = 510. The job before time 0 isn't counted.
    const double expected = (2 * count - late) * length * cell * height; // the jobs, and the project above them
    // A bar that is cut at a page's edge and printed twice, or left out, would change the sum. The
    // tolerance leaves room for rounding to whole pixels.
    EXPECT_NEAR(bars / expected, 1, 0.04);
    EXPECT_TRUE(frame->grab().toImage() == before) << "the window stays as it is";
}

TEST_F(Multiview, APlanThatReachesFarAwayCanBePrinted) {
    const int ever = -session->getSession()->getIntInf(); // a start typed as "-INF"
    // One plan ends close to the limit of a 32-bit int, the other begins at minus infinity, so a
    // length in int could overflow.
    for (const auto& [start, finish] : {std::pair(0, 2'000'000'000), {ever, 40}}) {
        IQXJob& job = addTimed("Warranty", iint(start), iint(finish), iint(finish));
        project->getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(iint(finish)));
        settle();
        QPrinter printer;
        printer.setOutputFileName(file("plan.pdf"));
        // The number of pages may not grow with such a span, and the single page is then really
        // painted.
        ASSERT_EQ(chart().GetPageCount(printer), 1) << start;
        QPainter painter(&printer);
        chart().OnPrint(painter, printer, 1);
        // Otherwise the first job would still reach to 2,000,000,000 while the second plan is
        // printed.
        project->destroyJob(job);
    }
}

TEST_F(Multiview, LongerPlansTakeNoFewerPages) {
    QPrinter printer;
    printer.setOutputFileName(file("plan.pdf"));
    printer.setResolution(1200);
    // The end moves on by one unit at a time, so that each place where a page is added gets
    // checked with the lengths just before and after it.
    for (int end = 10, before = 1; end < 300; ++end) {
        project->getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(iint(end)));
        const int pages = chart().GetPageCount(printer);
        EXPECT_GE(pages, before) << "an hour alone on a page, until " << end;
        before = pages;
    }
}

TEST_F(Multiview, AfterPrintingAWideChartScrollsNoFurther) {
    project->getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(iint(350)));
    settle();
    frame->setAxisWidth(3000); // more than a page takes
    const std::int64_t range = frame->getAxis().range;
    QPrinter printer;
    printer.setOutputFileName(file("plan.pdf"));
    QPainter painter(&printer);
    // Prints the last page, which shows the farthest part of the axis. The range that limits
    // scrolling has to be back afterwards.
    chart().OnPrint(painter, printer, chart().GetPageCount(printer));
    EXPECT_EQ(frame->getAxis().range, range);
}
