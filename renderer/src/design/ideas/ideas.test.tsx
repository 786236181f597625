import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { newDesignBody } from '../../../../shared/design/body.ts'
import type { DesignElement } from '../../../../shared/design/types.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { DesignSession, DesignSessionProvider } from '../editor/session.ts'
import { RedesignDialog } from '../redesign/RedesignDialog.tsx'
import { generateDesign, generateVariations, offeredDesigns, putLayout, removeBackground, stopAsking } from './actions.ts'

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
  localStorage.clear()
})

const picture = { id: 'pot', type: 'image', src: 'data:image/png;base64,AA==', x: 0, y: 0, w: 90, h: 60, z: 1 } as DesignElement
function open(elements: DesignElement[] = []) {
  const blank = newDesignBody({ w: 1080, h: 1080, category: 'social' }, 2)
  const pages = blank.pages.map((page, at) => (at ? { ...page, elements: [{ ...picture, id: 'other' }] } : { ...page, elements }))
  return new DesignSession({ ...blank, pages: pages as typeof blank.pages, elements }, { readOnly: false, onChange: () => {} })
}
const wordsOn = (session: DesignSession) =>
  session.elements.flatMap((element) => (element.type === 'text' ? element.paragraphs.map(({ runs }) => runs[0]?.text) : []))

test('a description becomes the open page, and the others stay', async () => {
  const core = answerCalls({ design: { generateContent: () => ({ ok: true, content: { headline: 'Wet sleeves', cta: 'Come' } }) } })
  const session = open()
  expect(await generateDesign(session, ' ')).toBe(false)
  expect(await generateDesign(session, 'Pottery')).toBe(true)
  expect(wordsOn(session)).toEqual(['Wet sleeves', 'Come'])
  expect(session.design.pages[1]?.elements.map(({ id }) => id)).toEqual(['other'])
  expect(core.argsOf('design:generateContent')).toEqual([[{ prompt: 'Pottery', designKind: 'Instagram post' }]])
  // On a page that holds something the next one is only offered.
  expect(await generateDesign(session, 'Pottery')).toBe(false)
  expect([session.state.dialog, offeredDesigns(session).length]).toMatchObject([{ id: 'variations' }, 1])
  session.undo()
  expect(session.elements).toEqual([])
})

test('what was asked for one page does not land on another that is open by then', async () => {
  const session = open([picture])
  const { pageId } = session
  session.changeElements(() => [], { pageId: session.design.pages[1]?.id })
  const generateContent = () => {
    session.goTo(1)
    return { ok: true, content: { headline: 'Wet sleeves' } }
  }
  answerCalls({ design: { generateContent } } as object)
  expect(await generateDesign(session, 'Pottery')).toBe(false)
  expect([session.pageId, session.state.dialog?.id]).toEqual([pageId, 'variations'])
  expect(session.design.pages.map(({ elements }) => elements.length)).toEqual([1, 0])
})

test('variations are offered; without a key the page says what is missing', async () => {
  const core = answerCalls({
    design: { generateVariations: () => ({ ok: true, concepts: [{ headline: 'One', layout: 'split' }, { headline: 'Two' }] }) },
  })
  const session = open()
  await generateVariations(session, 'Pottery')
  expect(session.state).toMatchObject({ dialog: { id: 'variations' }, busy: null })
  const [, second] = offeredDesigns(session)
  if (second) putLayout(session, second)
  expect(wordsOn(session)).toEqual(['Two'])
  core.answer({ design: { generateVariations: () => ({ ok: false, error: '', needsApiKey: true }) } })
  await generateVariations(session, 'Pottery')
  expect(session.state.notice).toBe('Add your Anthropic API key in Settings to generate designs.')
})

test('what was stopped changes nothing when its answer comes after all', async () => {
  let answer = () => {}
  answerCalls({
    design: {
      generateContent: () =>
        new Promise((done) => {
          answer = () => done({ ok: true, content: { headline: 'Late' } })
        }) as never,
    },
  })
  const session = open()
  const asked = generateDesign(session, 'Pottery')
  await vi.waitFor(() => expect(session.state.busy).toBe('Designing…'))
  stopAsking(session)
  expect(session.state).toMatchObject({ busy: null, notice: null })
  answer()
  expect(await asked).toBe(false)
  expect(session.elements).toEqual([])
})

test('a cut-out picture takes its place, unless it is gone by then', async () => {
  class Loaded {
    onload = () => {}
    naturalWidth = 900
    naturalHeight = 600
    set src(_: string) {
      queueMicrotask(() => this.onload())
    }
  }
  vi.stubGlobal('Image', Loaded)
  const session = open([picture])
  let during = () => {}
  const core = answerCalls({
    design: {
      removeBackground: () => {
        during()
        return { ok: true, dataUrl: 'data:image/png;base64,BB==' }
      },
    },
  })
  await removeBackground(session)
  expect(core.argsOf('design:removeBackground')).toEqual([])
  session.select(['pot'])
  // Another page may be open when the answer comes.
  during = () => session.goTo(1)
  await removeBackground(session)
  expect(session.design.pages[0]?.elements[0]).toMatchObject({ naturalW: 900, src: expect.not.stringContaining('AA==') })
  session.goTo(0)
  session.select(['pot'])
  during = () => session.changeElements(() => [])
  await removeBackground(session)
  expect(session.elements).toEqual([])
})

test('the planner chooses among the looks; without it the built-in one does', async () => {
  const core = answerCalls({ design: { planLayout: () => ({ ok: false, error: '', needsApiKey: true }) } })
  const session = open()
  const onClose = vi.fn()
  render(
    <DesignSessionProvider value={session}>
      <RedesignDialog onClose={onClose} />
    </DesignSessionProvider>,
  )
  const press = (name: string) => act(async () => void fireEvent.click(await screen.findByText(name)))
  const text = 'The kiln letter\n\nNews from the pottery.\n\nWe bought a second wheel.'
  fireEvent.change(screen.getByRole('textbox'), { target: { value: text } })
  await press('Ask AI to choose')
  await screen.findByText('No AI key configured — using the built-in planner, which works offline.')
  expect(screen.getByRole('button', { name: 'Report, recommended' }).getAttribute('aria-pressed')).toBe('true')
  core.answer({ design: { planLayout: () => ({ ok: true, plan: { styleId: 'magazine', columns: 2, reason: 'It is lively.' } }) } })
  await press('Ask AI to choose')
  await screen.findByText('It is lively.')
  expect(screen.getByRole('button', { name: 'Magazine, recommended' }).getAttribute('aria-pressed')).toBe('true')
  await vi.waitFor(() => expect(screen.getByTestId('design-look-magazine').textContent).toContain('1 page · 2 cols'))
  await vi.waitFor(() => expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Lay it out' }).disabled).toBe(false))
  await press('Lay it out')
  expect(onClose).toHaveBeenCalled()
  expect(session.design).toMatchObject({
    layoutStyleId: 'magazine',
    columns: { count: 2 },
    sourceContent: { blocks: [{ kind: 'title' }, {}, {}] },
  })
})
