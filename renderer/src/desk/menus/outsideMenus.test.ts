// What is chosen in a menu of the system reaches the desk and the assistant.
import { expect, it, vi } from 'vitest'
import type { Widget, WidgetDraft } from '../../../../shared/records/widget.ts'
import { widgetFromWidgetFile } from '../../../../shared/widgetFiles.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { provideAssistant } from '../../lib/services/assistant.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { useDeskQuestionStore } from './addToDesk/deskQuestion.ts'
import { answerWebPageMenus } from './fromWebPages.start.ts'
import { answerSelectedText } from './selectedText.start.ts'

const onPage = { command: 'add-to-desk', desk: 'studio', pageUrl: 'https://kiln.example/clay', pageTitle: 'Clay' }
const file = { id: 'f', title: '', titleSource: 'user', color: null, orgId: null, trashed: false, createdAt: 1, updatedAt: 1 } as const
const made = (draft: WidgetDraft): Widget => ({
  ...widgetFromWidgetFile({ ...file, kind: draft.kind, content: draft.content ?? '' }),
  id: 'new',
  syncGroupId: null,
  taskId: draft.taskId,
})

it.each([
  ['page', { url: 'https://kiln.example/clay' }, ['webview', 'https://kiln.example/clay', 'Clay']],
  ['selection', { text: ' Stoneware ' }, ['sticky', 'Stoneware', '']],
  ['selection', { text: 'Clay\n\nis old' }, ['note', 'Clay\n\nis old\n\nFrom [Clay](https://kiln.example/clay)', 'Clay']],
  ['video', { url: '' }, ['webview', 'https://kiln.example/clay', 'Clay']],
  ['image', { url: 'https://kiln.example/a.png' }, ['image', 'https://kiln.example/a.png', 'kiln.example']],
  ['link', { url: 'javascript:alert(1)' }, undefined],
])('adds a %s of a web page to a desk, as one step', async (target, subject, expected) => {
  const drafts: WidgetDraft[] = []
  const core = answerCalls({
    widgets: {
      listByTask: () => [],
      create(draft) {
        drafts.push(draft)
        return made(draft)
      },
    },
  })
  useUndoStore.getState().clear()
  answerWebPageMenus()
  core.tell('webMenu:command', { ...onPage, target, ...subject })
  await vi.waitFor(() => expect(useUndoStore.getState().past).toHaveLength(expected ? 1 : 0))
  expect(drafts.map(({ kind, content, title }) => [kind, content, title])).toEqual(expected ? [expected] : [])
})

it('asks for the desk, and makes a new one with what goes there as one step', async () => {
  const drafts: WidgetDraft[] = []
  const core = answerCalls({
    nodes: { create: (draft) => ({ ...draft, id: 'fresh', title: draft.title }) as never },
    widgets: {
      listByTask: () => [],
      create(draft) {
        drafts.push(draft)
        return made(draft)
      },
    },
  })
  useUndoStore.getState().clear()
  answerWebPageMenus()
  const ask = async () => {
    core.tell('webMenu:command', { ...onPage, desk: 'choose', target: 'image', url: 'https://kiln.example/a.png' })
    return vi.waitFor(() => {
      const { question } = useDeskQuestionStore.getState()
      if (!question) throw new Error('not asked yet')
      return question
    })
  }
  const first = await ask()
  expect(first).toMatchObject({ noun: 'image', kind: 'image', suggestedTitle: 'Clay', isNew: false })
  first.answer(null)
  const second = await ask()
  expect(drafts).toEqual([])
  second.answer({ newDeskTitle: '' })
  await vi.waitFor(() => expect(useUndoStore.getState().past).toHaveLength(1))
  expect(core.argsOf('nodes:create')).toMatchObject([[{ title: 'New desk' }]])
  expect(drafts.map(({ taskId }) => taskId)).toEqual(['fresh'])
})

it('hands marked words to the assistant, and offers only what is there', async () => {
  const core = answerCalls()
  answerSelectedText()
  expect(await globalThis.__ombrixTextMenuQuery?.()).toMatchObject({ askAssist: false, saveSnippet: false })
  const ask = vi.fn()
  provideAssistant({ ask, transform() {} })
  expect(await globalThis.__ombrixTextMenuQuery?.()).toMatchObject({ askAssist: true })
  core.tell('textMenu:action', { action: 'askAssist', selectionText: 'Stoneware', isEditable: false })
  await vi.waitFor(() => expect(ask).toHaveBeenCalledWith({ text: 'Stoneware' }))
  provideAssistant(null)
})
