// Content of our own in the plain forms that work widgets take from a paste.
import { nodesMarkup } from '../../../../shared/interchange/markup.ts'
import { addressOfSvg } from '../../../../shared/interchange/paste/pictures.ts'
import type { SnippetBody } from '../../../../shared/records/snippet.ts'
import { pictureInside } from './drawMarkup.ts'
import { offerOfBody } from './offerOfBody.ts'
import { parseDataUrl } from './storePictures.ts'

export interface PlainPaste {
  text: string
  html: string
  files: readonly File[]
}

export async function plainPasteOf(body: SnippetBody): Promise<PlainPaste> {
  const { forms } = await offerOfBody(body)
  const shown = forms.find(({ kind }) => kind !== 'native')
  const nodes = forms.find((one) => one.kind === 'docNodes')
  const text = forms.find((one) => one.kind === 'text')
  const picture = shown?.kind === 'image' ? shown.value.src : shown?.kind === 'svg' ? addressOfSvg(shown.value) : null
  const data = picture && parseDataUrl((await pictureInside(picture)) ?? '')
  return {
    text: text?.value ?? '',
    html: !picture && nodes ? nodesMarkup(nodes.value) : '',
    files: data ? [new File([data.bytes as BlobPart], 'Picture', { type: data.mime })] : [],
  }
}
