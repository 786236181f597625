import { expect, test } from 'vitest'
import { type DiagramPayload, diagramClipboardRepresentations, drawClipboardRepresentations, LOSS_NOTES } from './clipboard.ts'

const copied = (nodes: object[], edges: object[] = []) => ({ kind: 'diagram', nodes, edges }) as unknown as DiagramPayload
const kinds = (forms: { kind: string }[]) => forms.map((form) => form.kind)

test('copied shapes are offered as themselves, as a picture and as words', () => {
  const payload = copied(
    [
      { id: 'a', label: ' Start ' },
      { id: 'b', x: 200, label: '' },
      { id: 'c', x: 400, label: 'End', hidden: true },
    ],
    [{ source: 'a', target: 'b', label: 'go' }],
  )
  const [native, picture, words] = diagramClipboardRepresentations(payload)
  expect(native?.value).toBe(payload)
  expect(words).toEqual({ kind: 'text', value: 'Start\nEnd', lossy: [LOSS_NOTES.labelsOnly] })
  if (picture?.kind !== 'svg') throw new Error('no picture')
  const { width, height, svg, importSvg = '' } = picture.value
  const backdrop = `<rect width="${width}" height="${height}" fill="#ffffff"/>`
  expect([width, svg.includes(backdrop), importSvg.includes('<rect width=')]).toEqual([368, true, false])
})

test('what carries nothing is left out', () => {
  expect(kinds(diagramClipboardRepresentations(copied([{ label: 'no id' }])))).toEqual(['native'])
  expect(kinds(diagramClipboardRepresentations(copied([{ id: 'a', label: 5 }])))).toEqual(['native', 'svg'])
  const draw = (objects: unknown, words: string[], svg?: string) =>
    kinds(
      drawClipboardRepresentations(
        { kind: 'draw', objects },
        { drawToSvg: () => (svg ? { svg, width: 1, height: 1 } : null), drawObjectWords: () => words },
      ),
    )
  expect(draw('none', ['x'], '<svg/>')).toEqual(['native'])
  expect(draw([{}], ['x'])).toEqual(['native', 'text'])
  expect(draw([{}], [], '<svg/>')).toEqual(['native', 'svg'])
})
