import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { AddressField } from './AddressField.tsx'

test('what is typed at once into the address stays, and the next letter does not replace it', async () => {
  answerCalls({ history: { recent: () => [] } })
  const address = 'https://kilns.example/glazes'
  render(<AddressField field={{ current: null }} address={address} onGo={() => {}} />)
  const field = screen.getByRole<HTMLInputElement>('combobox')
  const selected = () => field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0)
  field.focus()
  expect(selected()).toBe(address)
  fireEvent.change(field, { target: { value: 'f' } })
  await new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))
  expect([field.value, selected()]).toEqual(['f', ''])
})
