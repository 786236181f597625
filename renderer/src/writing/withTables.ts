// Markup for files and paper: what lives elsewhere comes along as it can be there, a drawing, diagram or slide as a picture. Other live
// parts are there by their names.
import { cellsMarkup } from '../../../shared/interchange/cells/look.ts'
import { documentIdOfRef } from '../editorKit/index.ts'
import { resolveWidgetById } from '../files/index.ts'
import { lookOfDocument, pictureMarkup, restOf } from '../lib/pastePayload/pictureOfDocument.ts'
import { widgetOnPaper } from '../widgets/index.ts'

export async function withTables(markup: string): Promise<string> {
  if (!/data-(?:widget|office)-embed/.test(markup)) return markup
  const { body } = new DOMParser().parseFromString(markup, 'text/html')
  const places = [...body.querySelectorAll<HTMLElement>('[data-widget-embed], [data-office-embed]')]
  for (const place of places) {
    const reference = place.dataset.widgetEmbed ?? ''
    const documentId = place.dataset.officeEmbed ?? documentIdOfRef(reference)
    if (documentId) {
      const found = await lookOfDocument(documentId)
      if (found && 'src' in found) place.replaceWith(pictureMarkup(found, Number(place.dataset.embedWidth)))
      else if (found)
        place.outerHTML = cellsMarkup(found).replace('<table', found.header ? '$& data-header-repeat="true"' : '$&') + restOf(found.count)
      continue
    }
    const { widget } = (await resolveWidgetById(reference)) ?? {}
    const own = widget && (await widgetOnPaper(widget, Number(place.dataset.embedWidth)))
    if (own) place.outerHTML = own
  }
  return body.innerHTML
}
