import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { PlannerSettingsForm } from './PlannerSettingsForm.tsx'
import { getPlannerSettings } from './settings.ts'

afterEach(cleanup)

test('a day can be moved into the night, one time after the other, and end at midnight', () => {
  render(<PlannerSettingsForm />)
  const type = (label: RegExp, value: string) => {
    const field = screen.getByLabelText<HTMLInputElement>(label)
    fireEvent.change(field, { target: { value } })
    fireEvent.blur(field)
    return field
  }
  const hours = () => [getPlannerSettings().dayStartMin / 60, getPlannerSettings().dayEndMin / 60]

  const begins = type(/begins/, '20:00')
  expect([begins.value, ...hours()]).toEqual(['20:00', 9, 18])
  screen.getByText(/Not kept yet/)
  const ends = type(/ends/, '00:00')
  expect([begins.value, ends.value, ...hours()]).toEqual(['20:00', '00:00', 20, 24])
  expect(screen.queryByText(/Not kept yet/)).toBeNull()
})
