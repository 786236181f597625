import { expect, test } from 'vitest'
import { cameraFor, pictureFor } from './pictures.ts'

test.each([
  // One other: as sharp as they show it; an older version says nothing.
  [[undefined], [[360, 30]]],
  [[313], [[314, 30]]],
  [[800], [[540, 30]]],
  // Several: nobody costs the others more for a large window, and whoever does not look gets next to nothing.
  [
    [314, 800, 0],
    [
      [314, 15],
      [360, 15],
      [180, 5],
    ],
  ],
  [
    [144, 314],
    [
      [180, 15],
      [314, 20],
    ],
  ],
  [[400, 400, 400, 400], Array(4).fill([180, 15])],
])('pictures shown %j high are sent as %j', (views, sent) => {
  const camera = cameraFor(views)
  expect(views.map((view) => Object.values(pictureFor(view, camera)))).toEqual(sent)
})
