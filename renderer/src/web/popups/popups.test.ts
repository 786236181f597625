import { expect, test } from 'vitest'
import { answerCalls } from '../../lib/api/fakeApi.ts'

answerCalls()
const { deskPopupCardBounds } = await import('./popups.ts')
const area = { width: 1000, height: 800 }

test.each([
  [area, { width: 0, height: 0 }, 0, { left: 240, top: 48, width: 520, height: 704 }],
  [area, { width: 400, height: 300 }, 1, { left: 328, top: 256, width: 400, height: 344 }],
  [area, { width: 400, height: 300 }, 6, { left: 300, top: 228, width: 400, height: 344 }],
  [{ width: 100, height: 100 }, { width: 400, height: 300 }, 0, { left: 0, top: 0, width: 240, height: 200 }],
])('in %j a pop-up of %j as number %i', (within, preferred, index, box) =>
  expect(deskPopupCardBounds(within, preferred, index)).toEqual(box),
)
