import { expect, test } from 'vitest'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { answerCalls } from '../../../lib/api/fakeApi.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { useUndoStore } from '../../../lib/undo/undo.ts'
import { putFilesOnDesk } from './filesOnDesk.ts'

test('a photo that takes its own size while the next one is being made is not covered by it', async () => {
  const store = useWidgetStore.getState
  useWidgetStore.setState({ deskId: 'desk', widgets: [] })
  answerCalls({
    files: { ingestBuffer: ({ originalName }) => ({ id: originalName }) as never },
    widgets: {
      createOptional: (draft) => {
        const [first] = store().widgets
        if (first) useWidgetStore.setState({ widgets: [{ ...first, width: 480, height: 352 }] })
        return { createdAt: 0, ...draft, id: draft.title } as Widget
      },
      update: (id, patch) => ({ ...(store().widgets.find((widget) => widget.id === id) as Widget), ...patch }),
    },
  })
  const photo = (name: string) => ({ name, mimeType: 'image/jpeg', size: 1, read: async () => new Uint8Array(1) })
  await putFilesOnDesk([photo('bend'), photo('abbey')], 'desk', { x: 0, y: 0 })
  const [bend, abbey] = store().widgets
  expect(abbey?.x).toBeGreaterThanOrEqual((bend?.x ?? 0) + 480)
})

test('what is taken back from the desk leaves Files too, unless it stands elsewhere by then', async () => {
  const trashed = new Set<string>()
  const made = new Map<string, Widget>()
  answerCalls({
    files: { ingestBuffer: ({ originalName }) => ({ id: originalName }) as never },
    widgets: {
      createOptional: (draft) => {
        const widget = { ...draft, id: `of ${draft.title}` } as Widget
        made.set(widget.id, widget)
        return widget
      },
      delete: () => true,
      restore: () => true,
      get: (id) => made.get(id) ?? null,
    },
    fileManager: {
      delete: (id) => [trashed.add(id) && id],
      restore: (ids) => ids.every((id) => trashed.delete(id)),
      shownAmong: (ids) => ids.filter((id) => id === 'elsewhere'),
      get: () => null,
    },
  })
  const file = (name: string) => ({ name, mimeType: 'text/plain', size: 1, read: async () => new Uint8Array(1) })
  await putFilesOnDesk([file('list'), file('elsewhere')], 'desk', { x: 0, y: 0 })
  await useUndoStore.getState().undo()
  expect([...trashed]).toEqual(['list'])
  await useUndoStore.getState().redo()
  expect([...trashed]).toEqual([])
})
