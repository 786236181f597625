import { afterEach, expect, test, vi } from 'vitest'
import { FILES_PASTED_EVENT, type PastedFiles } from '../../../../shared/pastedFiles.ts'
import { takeCopiedFiles } from '../native/copiedFiles.early.ts'
import { FILES_OFFERED, routePastedFiles } from './pastedFiles.ts'

afterEach(() => document.body.replaceChildren())

test('files go to the field they were pasted in, though somebody writes in another one once they are read', async () => {
  takeCopiedFiles()
  addEventListener(FILES_PASTED_EVENT, (event) => {
    event.preventDefault()
    void (event as CustomEvent<() => Promise<PastedFiles>>).detail().then((pasted) => routePastedFiles(pasted))
  })
  const [asked, other] = [document.createElement('input'), document.createElement('input')]
  const take = vi.fn((event: Event) => event.preventDefault())
  document.body.append(asked, other)
  document.body.addEventListener(FILES_OFFERED, take)
  asked.focus()
  const paste = new Event('paste', { bubbles: true, cancelable: true })
  asked.dispatchEvent(Object.assign(paste, { clipboardData: { files: [new File(['a'], 'plan.pdf')], types: ['Files'] } }))
  other.focus()
  await vi.waitFor(() => expect(take).toHaveBeenCalledOnce())
  expect(take.mock.calls[0]?.[0].target).toBe(asked)
})
