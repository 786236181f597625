// The user's own microphone, camera and screen in a call. A device is open exactly while its track is here, and nothing outlives `close`.
import { readStored, writeStored } from '../storeKit/stored.ts'
import type { Place, Sending } from './peerLink.ts'
import { tellVoices } from './talking.ts'

export type OwnDevice = 'sound' | 'camera'
const CHOSEN: Readonly<Record<OwnDevice, string>> = { sound: 'zv.calls.microphone', camera: 'zv.calls.camera' }
const NAMES: Readonly<Record<OwnDevice, string>> = { sound: 'microphone', camera: 'camera' }

export const NOT_ALLOWED = 'Could not access your microphone or camera. Check system permissions.'
export const NO_CAMERA_ALLOWED = 'Could not access your camera. Check system permissions.'
export const NOTHING_FOUND = 'No microphone or camera was found.'
export const NO_CAMERA_FOUND = 'No camera was found.'

const LOST: Readonly<Record<OwnDevice, string>> = {
  sound: 'Your microphone was disconnected. Nobody hears you until you connect one.',
  // A camera never goes on by itself.
  camera: 'Your camera was disconnected. Connect one and turn it on to be seen.',
}

export interface PictureSize {
  width: number
  height: number
  framesPerSecond: number
}
/** Encoding the next larger size by the processor takes three times as much: a whole core for one picture. */
export const PICTURE: PictureSize = { width: 640, height: 360, framesPerSecond: 30 }
const constraintsOf = ({ width, height, framesPerSecond }: PictureSize): MediaTrackConstraints => ({
  width: { ideal: width },
  height: { ideal: height },
  frameRate: { ideal: framesPerSecond, max: framesPerSecond },
})
/** Words need sharpness, not many pictures a second. */
const SCREEN = { displaySurface: 'monitor', frameRate: { max: 15 } } satisfies MediaTrackConstraints
/** Only for larger ones: small screens would be blown up to it. */
const LARGEST_SCREEN = { ...SCREEN, width: { max: 2560 }, height: { max: 1440 } } satisfies MediaTrackConstraints
const nameOf = (fault: unknown) => (fault instanceof Error || fault instanceof DOMException ? fault.name : '')

function wish(device: OwnDevice, size: PictureSize): MediaTrackConstraints {
  const id = readStored(CHOSEN[device])
  return { ...(device === 'camera' && constraintsOf(size)), ...(typeof id === 'string' && { deviceId: { ideal: id } }) }
}

export interface DeviceEvents {
  changed(place: Place, track: MediaStreamTrack | null): void
  /** Something went that nobody has closed: a whole sentence. null once it is back. */
  tell(text: string | null): void
}

export class OwnDevices {
  readonly #tracks: Record<Place, MediaStreamTrack | null> = { sound: null, camera: null, screen: null }
  readonly #events: DeviceEvents
  readonly #ends = new AbortController()
  #muted = false
  /** Somebody may change their mind while the camera still opens. */
  #wantsCamera = false
  #size = PICTURE

  constructor(events: DeviceEvents) {
    this.#events = events
    const { signal } = this.#ends
    // Back from a pulled plug: a microphone that was lost is taken again as soon as there is one.
    navigator.mediaDevices?.addEventListener?.('devicechange', () => void this.#recover(), { signal })
  }
  get sending(): Sending {
    return this.#tracks
  }
  get isClosed(): boolean {
    return this.#ends.signal.aborted
  }
  /** Sound and camera as one stream; null without either. */
  get stream(): MediaStream | null {
    const tracks = [this.#tracks.sound, this.#tracks.camera].filter((track) => track !== null)
    return tracks.length ? new MediaStream(tracks) : null
  }

  /** Opens what there is. A missing device is no fault; a refused one is, and answers with its sentence. */
  async open(wanted: Readonly<Record<OwnDevice, boolean>>): Promise<string | null> {
    tellVoices()
    this.#wantsCamera ||= wanted.camera
    const devices = (['sound', 'camera'] as const).filter((device) => wanted[device])
    let refused = false
    for (const attempt of devices.length > 1 ? [devices, ['sound'] as const, ['camera'] as const] : [devices]) {
      try {
        await this.#ask(attempt)
        this.#lostSound = wanted.sound && !this.#tracks.sound
        return null
      } catch (fault) {
        if (this.isClosed) return null
        refused ||= nameOf(fault) === 'NotAllowedError'
        console.warn('[calls] a device could not be opened:', fault)
      }
    }
    if (refused) return wanted.sound ? NOT_ALLOWED : NO_CAMERA_ALLOWED
    this.#lostSound = wanted.sound
    return wanted.sound ? NOTHING_FOUND : NO_CAMERA_FOUND
  }
  #lostSound = false

  async #ask(devices: readonly OwnDevice[]): Promise<void> {
    const stream = await navigator.mediaDevices.getUserMedia({
      audio: devices.includes('sound') && wish('sound', this.#size),
      video: devices.includes('camera') && wish('camera', this.#size),
    })
    for (const track of stream.getTracks()) this.#take(track.kind === 'audio' ? 'sound' : 'camera', track)
  }
  #take(place: Place, track: MediaStreamTrack) {
    // The call may have ended while the system asked.
    if (this.isClosed || (place === 'camera' && !this.#wantsCamera)) return track.stop()
    this.#tracks[place]?.stop()
    this.#tracks[place] = track
    if (place === 'sound') track.enabled = !this.#muted
    track.addEventListener('ended', () => void this.#ended(place, track), { signal: this.#ends.signal })
    this.#events.changed(place, track)
  }
  /** By itself: a plug was pulled, or the browser's own "Stop sharing" was pressed. */
  async #ended(place: Place, track: MediaStreamTrack): Promise<void> {
    if (this.#tracks[place] !== track) return
    this.stop(place)
    if (place === 'screen') return
    try {
      await this.#ask([place])
    } catch {
      if (this.isClosed) return
      this.#lostSound ||= place === 'sound'
      this.#events.tell(LOST[place])
    }
  }
  async #recover(): Promise<void> {
    if (!this.#lostSound || this.isClosed) return
    this.#lostSound = false
    try {
      await this.#ask(['sound'])
      if (!this.isClosed) this.#events.tell(null)
    } catch {
      this.#lostSound = true
    }
  }

  stop(place: Place): void {
    const track = this.#tracks[place]
    if (!track) return
    this.#tracks[place] = null
    track.stop()
    this.#events.changed(place, null)
  }
  /** More members, smaller pictures: each of them costs an encoding and a share of the line. */
  async fitPicture(size: PictureSize): Promise<void> {
    if (size.width === this.#size.width && size.framesPerSecond === this.#size.framesPerSecond) return
    this.#size = size
    await this.#tracks.camera
      ?.applyConstraints(constraintsOf(size))
      .catch((fault: unknown) => console.warn('[calls] the picture keeps its size:', fault))
  }
  setMuted(muted: boolean): void {
    this.#muted = muted
    if (this.#tracks.sound) this.#tracks.sound.enabled = !muted
  }
  /** Off is off: the camera's light goes out. Answers with a sentence when it cannot be opened. */
  async setCamera(on: boolean): Promise<string | null> {
    this.#wantsCamera = on
    if (!on) {
      this.stop('camera')
      return null
    }
    return this.#tracks.camera ? null : this.open({ sound: false, camera: true })
  }
  /** Another microphone or camera, from now on and in later calls. */
  async choose(device: OwnDevice, deviceId: string): Promise<string | null> {
    writeStored(CHOSEN[device], deviceId)
    // A camera that is off stays off.
    if (device === 'camera' && !this.#tracks.camera) return null
    try {
      await this.#ask([device])
      return null
    } catch {
      return `That ${NAMES[device]} could not be opened.`
    }
  }
  /** False when the user calls it off, or the system does not allow it. */
  async shareScreen(): Promise<boolean> {
    try {
      const stream = await navigator.mediaDevices.getDisplayMedia({ video: SCREEN, audio: false })
      const [track] = stream.getVideoTracks()
      if (!track) return false
      if ((track.getSettings().width ?? 0) > LARGEST_SCREEN.width.max) await track.applyConstraints(LARGEST_SCREEN).catch(() => {})
      // Words stay sharp, rather than movements smooth.
      track.contentHint = 'detail'
      this.#take('screen', track)
      return !this.isClosed
    } catch {
      return false
    }
  }
  close(): void {
    this.#ends.abort()
    for (const place of ['sound', 'camera', 'screen'] as const) {
      this.#tracks[place]?.stop()
      this.#tracks[place] = null
    }
  }
}

export interface ListedDevice {
  device: OwnDevice
  id: string
  label: string
  current: boolean
}
export async function listDevices(sending: Sending): Promise<ListedDevice[]> {
  const found = await navigator.mediaDevices.enumerateDevices().catch(() => [])
  return found.flatMap(({ kind, deviceId, label }): ListedDevice[] => {
    if (kind === 'audiooutput' || !deviceId || deviceId === 'default' || deviceId === 'communications') return []
    const device = kind === 'audioinput' ? 'sound' : 'camera'
    const current = sending[device]?.getSettings().deviceId === deviceId || sending[device]?.label === label
    return [{ device, id: deviceId, label: label || NAMES[device], current }]
  })
}
