// How large and how often pictures are sent in a room: each other member costs an encoding, a decoding and a share of the line.
import { PICTURE, type PictureSize } from '../../lib/peers/devices.ts'
import type { SentPicture } from '../../lib/peers/peerLink.ts'

/** One other who shows the user large. */
const LARGE: PictureSize = { width: 960, height: 540, framesPerSecond: 30 }
/** Faces stay sharp and lively with it, and a third one costs no more than two did. */
const TWO: PictureSize = { ...PICTURE, framesPerSecond: 20 }
const THREE: PictureSize = { ...PICTURE, framesPerSecond: 15 }
const STAMP: PictureSize = { width: 320, height: 180, framesPerSecond: 15 }
/** Nobody looks, but whoever turns back sees somebody at once, also while the line to the service is cut. */
const UNSEEN: SentPicture = { height: STAMP.height, framesPerSecond: 5 }

/** A picture may be blown up this much before anybody sees it. */
const BLOWN_UP = 1.1
/** Just as shown: whatever is larger is made smaller at each drawing, which takes longer than all else. */
const heightFor = (shown: number) => Math.max(STAMP.height, 2 * Math.ceil(shown / 2))

/** `views`: how high each other member shows the picture, as far as they have said so. */
export function cameraFor(views: readonly (number | undefined)[]): PictureSize {
  if (views.length > 3) return STAMP
  if (views.length > 1) return views.length > 2 ? THREE : TWO
  return (views[0] ?? 0) > PICTURE.height * BLOWN_UP ? LARGE : PICTURE
}
export function pictureFor(view: number | undefined, { height, framesPerSecond }: PictureSize): SentPicture {
  if (view === 0) return UNSEEN
  const sent = Math.min(height, heightFor(view ?? height))
  return { height: sent, framesPerSecond: sent > STAMP.height ? framesPerSecond : Math.min(framesPerSecond, STAMP.framesPerSecond) }
}
