// The room that the user is in: the own devices, and a connection to each other member.
import { OwnDevices } from '../../lib/peers/devices.ts'
import { linkPeer, needsFreshLink, type PeerLink, type PeerSignal, type Place } from '../../lib/peers/peerLink.ts'
import { connectionSettings } from '../../lib/peers/servers.ts'
import { sendRealtimeFrame } from '../../lib/realtime/socket.ts'
import type { LiveRecording } from '../run/liveRecording.ts'
import type { RoomNote } from './lastRoom.ts'
import { cameraFor, pictureFor } from './pictures.ts'
import type { RoomPerson, RoomSignal } from './signals.ts'

export interface RoomEvents {
  /** The own microphone, camera or screen is another one. */
  ownChanged(place: Place): void
  memberChanged(accountId: string, change: { stream?: MediaStream; screenStream?: MediaStream; connected?: boolean }): void
  tell(text: string | null): void
}
interface Member {
  link: PeerLink
  stream: MediaStream
  screen: MediaStream
}

/** While a window is being resized, or the user passes from screen to screen. */
const SETTLE_MS = 200

export class Room {
  readonly id: string
  readonly title: string
  readonly devices: OwnDevices
  readonly joinedAt = Date.now()
  /** Everybody who was ever here: whoever leaves early still has a name in the transcript. */
  readonly known = new Map<string, { name: string; handle: string }>()
  recording: LiveRecording | null = null
  /** For the way back. */
  note: RoomNote | null = null
  readonly #ownId: string
  readonly #events: RoomEvents
  readonly #endTalking: () => void
  readonly #members = new Map<string, Member>()
  /** How high each member shows the user's picture. Unknown until they have said so. */
  readonly #views = new Map<string, number>()
  /** How high theirs are shown here, and what they know of it. */
  readonly #heights = new Map<string, number>()
  readonly #told = new Map<string, number>()
  #telling: ReturnType<typeof setTimeout> | undefined
  readonly #settings = connectionSettings()
  /** Signals are taken in their order, also while the first connection is still being made. */
  #turn: Promise<void> = Promise.resolve()
  #isClosed = false

  constructor(about: { id: string; title: string; ownId: string }, events: RoomEvents, endTalking: () => void) {
    this.id = about.id
    this.title = about.title
    this.#ownId = about.ownId
    this.#events = events
    this.#endTalking = endTalking
    this.devices = new OwnDevices({
      changed: (place, track) => {
        for (const { link } of this.#members.values()) void link.fill(place, track)
        if (!this.#isClosed) events.ownChanged(place)
      },
      tell: (text) => events.tell(text),
    })
  }
  get isClosed(): boolean {
    return this.#isClosed
  }
  join(): void {
    sendRealtimeFrame({ type: 'meetingJoin', payload: { roomId: this.id, title: this.title } })
  }
  signal(to: string, data: RoomSignal): void {
    if (!this.#isClosed) sendRealtimeFrame({ type: 'meetingSignal', payload: { roomId: this.id, to, data: JSON.stringify(data) } })
  }
  signalAll(data: RoomSignal): void {
    for (const accountId of this.#members.keys()) this.signal(accountId, data)
  }

  /** `offers`: whoever is new makes the first offer. Somebody known gets again what was lost with the socket. */
  meet({ accountId }: Pick<RoomPerson, 'accountId'>, offers: boolean): Promise<void> {
    return this.#next(async () => {
      const known = this.#members.get(accountId)
      if (known) return known.link.resume()
      const member = await this.#link(accountId)
      if (offers) member?.link.offer()
      else this.signal(accountId, { kind: 'unlinked' })
    })
  }
  /** After some time without the service the others have given this member up: their side of the connection is gone. */
  linkAnew(accountId: string): Promise<void> {
    return this.#next(async () => {
      // One that was only just offered is what they wait for.
      if (!this.#members.get(accountId)?.link.connection.remoteDescription) return
      this.forget(accountId)
      const member = await this.#link(accountId)
      member?.link.offer()
    })
  }
  receive(accountId: string, signal: PeerSignal): Promise<void> {
    return this.#next(async () => {
      const known = this.#members.get(accountId)
      if (known && signal.kind === 'offer' && needsFreshLink(known.link, this.#leads(accountId), signal.sdp)) this.forget(accountId)
      const member = this.#members.get(accountId) ?? (await this.#link(accountId))
      await member?.link.receive(signal)
    })
  }
  #next(work: () => Promise<unknown> | unknown): Promise<void> {
    this.#turn = this.#turn
      .then(() => (this.#isClosed ? undefined : work()))
      .then(
        () => {},
        (fault: unknown) => console.warn('[meetings] a member could not be reached:', fault),
      )
    return this.#turn
  }
  #leads(accountId: string): boolean {
    return this.#ownId > accountId
  }
  async #link(accountId: string): Promise<Member | null> {
    const settings = await this.#settings
    if (this.#isClosed) return null
    const member: Member = { stream: new MediaStream(), screen: new MediaStream(), link: null as unknown as PeerLink }
    member.link = linkPeer({
      settings,
      leads: this.#leads(accountId),
      sending: () => this.devices.sending,
      send: (signal) => this.signal(accountId, signal),
      onTrack: (place, track) => {
        if (this.#members.get(accountId) !== member) return
        const stream = place === 'screen' ? member.screen : member.stream
        stream.addTrack(track)
        // A new stream object, so that whoever shows it notices the new track.
        const shown = new MediaStream(stream.getTracks())
        this.#events.memberChanged(accountId, place === 'screen' ? { screenStream: shown } : { stream: shown })
      },
      onState: (state) => {
        if (this.#members.get(accountId) !== member) return
        // A member who stays away is told by the service, so nothing ends here.
        this.#events.memberChanged(accountId, { connected: state === 'connected' })
        if (state === 'connected') void this.#fitPictures()
      },
    })
    this.#members.set(accountId, member)
    return member
  }
  async #fitPictures(): Promise<void> {
    const views = [...this.#members.keys()].map((accountId) => this.#views.get(accountId))
    const camera = cameraFor(views)
    await this.devices.fitPicture(camera)
    for (const [accountId, { link }] of this.#members) link.fit(pictureFor(this.#views.get(accountId), camera))
  }
  /** A member shows the user's picture this high from now on. */
  fit(accountId: string, height: number): void {
    this.#views.set(accountId, height)
    void this.#fitPictures()
  }
  show(accountId: string, height: number): void {
    this.#heights.set(accountId, Math.round(height))
    clearTimeout(this.#telling)
    this.#telling = setTimeout(() => {
      for (const other of this.#members.keys()) {
        if (this.#told.get(other) !== this.#heights.get(other)) this.signal(other, { kind: 'view', height: this.heightOf(other) })
      }
    }, SETTLE_MS)
  }
  /** To be told to that member. */
  heightOf(accountId: string): number {
    const height = this.#heights.get(accountId) ?? 0
    this.#told.set(accountId, height)
    return height
  }
  forget(accountId: string): void {
    this.#members.get(accountId)?.link.close()
    this.#members.delete(accountId)
    void this.#fitPictures()
  }
  /** Who speaks right now. */
  speaking(loudEnough = 0.02): string[] {
    return [...this.#members].filter(([, { link }]) => link.loudness > loudEnough).map(([accountId]) => accountId)
  }
  /** Everything that hears or shows somebody, at once. */
  close(): void {
    this.#isClosed = true
    clearTimeout(this.#telling)
    this.note?.end()
    this.devices.close()
    for (const { link } of this.#members.values()) link.close()
    this.#members.clear()
    this.#endTalking()
  }
}
