import { beforeEach, expect, test, vi } from 'vitest'
import { askForText, usePromptStore } from '../prompt/prompts.ts'
import { answerDialog } from './dialogs.ts'
import type { SiteDialog } from './element.ts'

const place = { left: 0, top: 0, right: 300, bottom: 200 }
const makeElement = (box = place) => ({ getBoundingClientRect: () => box, checkVisibility: () => true }) as unknown as HTMLElement

const answers: unknown[] = []
const say = (messageType: SiteDialog['messageType'], element: HTMLElement) =>
  answerDialog(
    {
      preventDefault() {},
      messageType,
      messageText: 'Delete the report?',
      defaultPromptText: 'Ada',
      dialog: { ok: (text = 'yes') => answers.push(text), cancel: () => answers.push('no') },
    } as unknown as SiteDialog,
    element,
    'https://desk.example/reports',
  )
beforeEach(() => void answers.splice(0))

test('what a site asks is answered by the user', async () => {
  const element = makeElement()
  const { settle } = usePromptStore.getState()
  for (const [kind, answer] of [
    ['confirm', ''],
    ['confirm', null],
    ['prompt', 'Bea'],
    ['alert', ''],
  ] as const) {
    const asked = say(kind, element)
    await vi.waitFor(() => expect(usePromptStore.getState().req).toMatchObject({ title: 'desk.example says', label: 'Delete the report?' }))
    settle(answer)
    await asked
  }
  expect(answers).toEqual(['yes', 'no', 'Bea', 'yes'])
})

test('a site does not take the place of a question that the user is answering', async () => {
  const own = askForText({ title: 'New desk' })
  const asked = say('alert', makeElement())
  await new Promise((done) => setTimeout(done, 20))
  expect(usePromptStore.getState().req?.title).toBe('New desk')
  usePromptStore.getState().settle('Kilns')
  expect(await own).toBe('Kilns')
  await vi.waitFor(() => expect(usePromptStore.getState().req?.title).toBe('desk.example says'))
  usePromptStore.getState().settle('')
  await asked
})

test('a site does not take the keyboard from somebody who writes beside it', async () => {
  vi.useFakeTimers()
  const note = document.body.appendChild(document.createElement('textarea'))
  note.focus()
  void say('prompt', makeElement())
  await vi.advanceTimersByTimeAsync(1000)
  expect([answers, usePromptStore.getState().req]).toEqual([['no'], null])
  note.remove()
  vi.useRealTimers()
})

test('a page out of sight gets no answer but no, and so does one that asks without end, however slowly it is answered', async () => {
  vi.useFakeTimers()
  void say('confirm', makeElement({ left: -900, top: 0, right: -300, bottom: 200 }))
  await vi.advanceTimersByTimeAsync(1000)
  expect(answers).toEqual(['no'])
  const element = makeElement()
  const askAndWait = async () => {
    void say('alert', element)
    await vi.advanceTimersByTimeAsync(4000)
    usePromptStore.getState().settle('')
    await vi.advanceTimersByTimeAsync(10)
  }
  for (let k = 0; k < 7; k++) await askAndWait()
  await vi.advanceTimersByTimeAsync(6000)
  await askAndWait()
  expect(answers.slice(1)).toEqual(['yes', 'yes', 'yes', 'yes', 'yes', 'no', 'no', 'yes'])
  vi.useRealTimers()
})
