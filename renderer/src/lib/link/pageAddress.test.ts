import { expect, test } from 'vitest'
import { pageAddress, showArrivedFile } from './pageAddress.ts'

test('a picture is loaded again each time that newer bytes of it have come', () => {
  const picture = document.createElement('img')
  picture.setAttribute('src', pageAddress('zv-file://hall'))
  document.body.append(picture)
  const seen = [picture.getAttribute('src')]
  for (let times = 0; times < 2; times++) {
    showArrivedFile('hall')
    seen.push(picture.getAttribute('src'))
  }
  expect(new Set(seen).size).toBe(3)
  expect(pageAddress('zv-file://hall')).toBe(seen.at(-1))
  picture.remove()
})
