/*
 * Sets a text with Pango, line by line, on the pages of a cairo PDF surface that collects its
 * bytes in memory. The size of the paper comes from the user's locale, and one layout is reused
 * for the paragraphs in turn. The file is written after the surface has been finished without an
 * error, so a failed painting leaves an existing file as it was.
 */
#include "licence-pane/LicencePaper.h"

#include "platform/ZTFileOps.h"

#include <cairo-pdf.h>
#include <langinfo.h>
#include <locale.h>
#include <pango/pangocairo.h>

namespace
{
// In points, like the paper. On A4 they leave a column of 495 by 732.
constexpr double left = 50, right = 50, top = 55, bottom = 55;

struct Size
{
    double width = 595, height = 842; ///< A4
};

Size usualPaper()
{
    // The locale counts in millimetres: 210 by 297 gives 595.28 by 841.89, rounded to 595 by 842.
    constexpr double pointsPerMillimetre = 72 / 25.4;
    Size size;
    // A locale object of its own, taken from the environment, leaves the locale of the process
    // alone. If it can't be made, the size stays A4.
    if (const auto locale = ::newlocale (LC_PAPER_MASK, "", nullptr))
    {
        // The library hands these two numbers on in the place of pointers.
        const auto width = (int) reinterpret_cast<std::intptr_t> (::nl_langinfo_l (_NL_PAPER_WIDTH, locale));
        const auto height =
            (int) reinterpret_cast<std::intptr_t> (::nl_langinfo_l (_NL_PAPER_HEIGHT, locale));
        if (width > 0 && height > 0)
            size = { std::round (width * pointsPerMillimetre), std::round (height * pointsPerMillimetre) };
        ::freelocale (locale);
    }
    return size;
}

void addStyle (PangoAttrList* attributes, PangoAttribute* attribute, size_t start, size_t end)
{
    // Pango counts these in bytes of UTF-8, not in characters. The list takes over the attribute
    // on insertion, so it isn't freed here.
    attribute->start_index = (guint) start;
    attribute->end_index = (guint) end;
    ::pango_attr_list_insert (attributes, attribute);
}

void setText (PangoLayout* layout, const LicenceText::Paragraph& paragraph)
{
    std::string text;
    auto* attributes = ::pango_attr_list_new();
    for (const auto& run : paragraph.runs)
    {
        // After a run "§ 1" the next one starts at 4, not 3, because the first sign takes two
        // bytes.
        const auto start = text.size();
        text += run.text.toStdString();
        // Pango's sizes are in 1024ths of a point, so 12 points are 12288.
        addStyle (attributes, ::pango_attr_size_new ((int) (run.points * PANGO_SCALE)), start, text.size());
        if (run.isBold)
            addStyle (attributes, ::pango_attr_weight_new (PANGO_WEIGHT_BOLD), start, text.size());
        if (run.isItalic)
            addStyle (attributes, ::pango_attr_style_new (PANGO_STYLE_ITALIC), start, text.size());
    }
    ::pango_layout_set_text (layout, text.c_str(), (int) text.size());
    ::pango_layout_set_attributes (layout, attributes);
    ::pango_attr_list_unref (attributes);

    using Place = LicenceText::Place;
    ::pango_layout_set_alignment (layout, paragraph.place == Place::centre  ? PANGO_ALIGN_CENTER
                                          : paragraph.place == Place::right ? PANGO_ALIGN_RIGHT
                                                                            : PANGO_ALIGN_LEFT);
}
/** Line by line, on as many pages as it takes. */
void paint (const LicenceText& text, cairo_t* page, PangoLayout* layout, Size paper)
{
    double y = top;
    for (const auto& paragraph : text.paragraphs)
    {
        ::pango_layout_set_width (layout,
                                  (int) ((paper.width - left - right - paragraph.indent) * PANGO_SCALE));
        // The layout still holds the previous paragraph; this replaces its text, attributes and
        // alignment.
        setText (layout, paragraph);
        auto* lines = ::pango_layout_get_iter (layout);
        do
        {
            PangoRectangle area;
            ::pango_layout_iter_get_line_extents (lines, nullptr, &area);
            const double height = (double) area.height / PANGO_SCALE;
            if (y + height > paper.height - bottom && y > top)
            {
                ::cairo_show_page (page);
                y = top;
            }
            // Both numbers count from the top of the layout, so their difference is the depth of
            // the baseline within this line, which holds on whatever page the line lands.
            const double baseline =
                (double) (::pango_layout_iter_get_baseline (lines) - area.y) / PANGO_SCALE;
            ::cairo_move_to (page, left + paragraph.indent + (double) area.x / PANGO_SCALE, y + baseline);
            ::pango_cairo_show_layout_line (page, ::pango_layout_iter_get_line_readonly (lines));
            y += height;
        } while (::pango_layout_iter_next_line (lines));
        ::pango_layout_iter_free (lines);
        y += paragraph.spaceAfter;
    }
}

cairo_status_t append (void* all, const unsigned char* data, unsigned int length)
{
    // The PDF comes in pieces and may contain zero bytes, hence the explicit length.
    static_cast<std::string*> (all)->append (reinterpret_cast<const char*> (data), length);
    return CAIRO_STATUS_SUCCESS;
}
} // namespace

bool LicencePaper::writePdf (const LicenceText& text, const juce::File& file)
{
    const auto paper = usualPaper();
    std::string pdf;
    // The surface keeps the address of pdf and writes to it until it is finished, so the string
    // has to outlive it.
    auto* surface = ::cairo_pdf_surface_create_for_stream (append, &pdf, paper.width, paper.height);
    auto* page = ::cairo_create (surface);
    auto* layout = ::pango_cairo_create_layout (page);
    ::pango_cairo_context_set_resolution (::pango_layout_get_context (layout),
                                          72); // the page counts in points
    // Runs bring their own size. An empty line has no bytes for an attribute to cover, so it gets
    // its height from these 12 points.
    auto* font = ::pango_font_description_from_string ("Helvetica 12");
    ::pango_layout_set_font_description (layout, font);
    ::pango_font_description_free (font);

    // The last page is still open after this. Finishing the surface puts it out and passes on the
    // remaining bytes, so pdf isn't complete before then.
    paint (text, page, layout, paper);

    ::g_object_unref (layout);
    ::cairo_destroy (page);
    ::cairo_surface_finish (surface);
    ::pango_cairo_font_map_set_default (nullptr); // the fonts that were loaded for this go too
    // Asked after finishing, which can fail too, and before the surface is destroyed.
    const bool isPainted = ::cairo_surface_status (surface) == CAIRO_STATUS_SUCCESS;
    ::cairo_surface_destroy (surface);
    return isPainted && ZTFileOps::writeWhole (file.getFullPathName().toStdString(), pdf);
}
