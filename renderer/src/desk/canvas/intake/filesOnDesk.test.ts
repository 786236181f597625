import { expect, test } from 'vitest'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { answerCalls } from '../../../lib/api/fakeApi.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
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
