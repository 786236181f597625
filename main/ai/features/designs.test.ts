import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { createWidgetFile } from '../../db/widgetFiles.ts'
import { answerWith } from '../runtime/testing/index.ts'
import { designAdvice, generateDesignContent, generateDesignVariations, planDesignLayout } from './designs.ts'

let workspace: TestDatabase
beforeAll(() => {
  workspace = openTestDatabase()
})
afterAll(() => workspace.end())
let client: ReturnType<typeof answerWith> | undefined
afterEach(() => client?.end())
const script = (reply: string) => {
  client?.end()
  client = answerWith([reply])
}
const asked = () => String(client?.bodies.at(-1)?.messages[0]?.content)

test('copy is kept as far as it can be laid out', async () => {
  const request = { prompt: ' Summer classes ', designKind: 'Instagram post' }
  script('{"headline": " Wet sleeves ", "cta": " ", "background": "pink"}')
  expect(await generateDesignContent(request)).toEqual({ ok: true, content: { headline: 'Wet sleeves', background: 'light' } })
  expect(asked()).toBe('Instagram post: Summer classes')
  script('{"headline": " ", "body": "Six evenings."}')
  expect(await generateDesignContent(request)).toMatchObject({ error: 'The design copy came back empty. Try a more specific prompt.' })
  script('Sorry.')
  expect(await generateDesignContent(request)).toMatchObject({ error: 'No JSON object in response.' })
})

test('concepts without a headline are dropped, and their number is held within reason', async () => {
  script(
    '{"concepts": [{"headline": "A", "layout": "band", "background": "dark"}, null, {"body": "x"}, {"headline": "B", "layout": "spiral"}]}',
  )
  const concepts = [
    { headline: 'A', layout: 'band', background: 'dark' },
    { headline: 'B', background: 'light' },
  ]
  const { id } = createWidgetFile({ kind: 'note', title: 'Dates', content: 'Thursdays from 26 June' })
  const request = { prompt: 'Clay', designKind: 'Poster', count: 12, contextIds: [`file:${id}`] }
  expect(await generateDesignVariations(request)).toEqual({ ok: true, concepts })
  expect(asked()).toContain('Thursdays from 26 June')
  expect(String(client?.bodies[0]?.system)).toContain('exactly 8 concepts')
})

test('a layout plan names only what was offered', async () => {
  const request = {
    outline: ['title', 'paragraph', 'heading', 'paragraph', 'paragraph', 'paragraph'].map((kind, i) => ({
      i,
      kind,
      words: 10,
      preview: 'So\n it is',
    })),
    styles: [{ id: 'report', name: 'Report', columns: 1, blurb: 'Wide.' }],
    page: { label: 'A4 portrait', width: 794, height: 1123 },
  }
  script('{"styleId": "report", "columns": 3.6, "pullQuoteBlocks": [2, 1, 9, 3, 4, 5], "reason": " Calm. "}')
  const plan = { styleId: 'report', columns: 4, pullQuoteBlocks: [1, 3, 4], reason: 'Calm.' }
  expect(await planDesignLayout(request)).toEqual({ ok: true, plan })
  expect(asked()).toContain('Total 60 words.\n\nOutline:\n0. [title, 10w] So it is')
  script('{"styleId": "spiral"}')
  expect(await planDesignLayout(request)).toMatchObject({ error: 'The planner did not choose a layout we recognise.' })
})

test('a review builds on what was measured', async () => {
  script('<p>Cut the second line.</p>')
  const finding = { severity: 'a severity that is far too long', title: 'Lines are long', detail: 'Narrow them.' }
  const brief = { digest: '1 page.', findings: Array(30).fill(finding), text: '', purpose: ' A flyer ' }
  expect(await designAdvice({ brief })).toEqual({ ok: true, html: '<p>Cut the second line.</p>' })
  const [first, ...lines] = asked().split('\n')
  expect([first, lines.at(-1)]).toEqual(['What this is for: A flyer', 'The page has no text yet.'])
  expect(lines.filter((line) => line === '- [a severity that is f] Lines are long — Narrow them.')).toHaveLength(24)
  expect(await designAdvice({ brief: {} })).toMatchObject({ error: expect.stringMatching(/^Add something to the canvas first/) })
})
