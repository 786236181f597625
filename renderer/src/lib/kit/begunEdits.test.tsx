import { createRoot, type Root } from 'react-dom/client'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { useBegunEdits } from './begunEdits.ts'

// Without `act`, which would run all effects before the form is closed.
const setActing = (isActing: boolean) => Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: isActing })
beforeAll(() => void setActing(false))
afterAll(() => void setActing(true))

function Form() {
  const { edits, set } = useBegunEdits('place', () => ({ place: '' }))
  return <input value={edits.place} onChange={({ target }) => set({ place: target.value })} />
}

test('what was changed last is kept, too, by who closes the form with the next key', async () => {
  const box = document.body.appendChild(document.createElement('div'))
  const open = async (): Promise<[Root, HTMLInputElement]> => {
    const root = createRoot(box)
    root.render(<Form />)
    await expect.poll(() => box.querySelector('input')).not.toBeNull()
    return [root, box.querySelector('input') as HTMLInputElement]
  }
  const [form, field] = await open()
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, 'Attic')
  field.dispatchEvent(new Event('input', { bubbles: true }))
  form.unmount()
  const [again, { value }] = await open()
  expect(value).toBe('Attic')
  again.unmount()
})
