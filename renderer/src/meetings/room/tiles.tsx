// The pictures of those who are in the room, the user's own first.

import { type RefObject, useEffect, useRef } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Avatar, colourOfPerson } from '../../lib/kit/Avatar.tsx'
import { join } from '../../lib/kit/join.ts'
import { StreamSound, StreamVideo } from '../../lib/peers/StreamVideo.tsx'
import { accountName, personName } from '../../lib/services/personName.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import styles from './room.module.css'
import type { Participant } from './roomState.ts'
import { showMember, useMeetingRoomStore } from './roomStore.ts'

/**
 * A stream with nothing but sound has no picture to show.
 */
const hasPicture = (stream: MediaStream | null): stream is MediaStream => (stream?.getVideoTracks().length ?? 0) > 0

function OwnTile() {
  const { localStream, cameraOff, muted, participants } = useMeetingRoomStore()
  const account = useAccountStore((state) => state.account)
  const name = (account && accountName(account)) || 'You'
  // The track may still be there while the camera is off, so the flag decides first. Without a
  // picture the avatar takes its place.
  const shown = !cameraOff && hasPicture(localStream) ? localStream : null
  return (
    <figure className={join(styles.tile, !shown && !participants.size && styles.waiting)} data-testid="own-tile">
      {shown ? (
        <StreamVideo stream={shown} muted mirrored />
      ) : (
        <span className={styles.nobody}>
          <Avatar name={name} colour={colourOfPerson(account?.handle || name)} named={false} />
        </span>
      )}
      <figcaption>
        {muted && <SymbolIcon name="mic_off" size={14} />}
        You{muted && ' · muted'}
      </figcaption>
    </figure>
  )
}

/** Members send no larger picture than is shown, and next to nothing while none is. */
function useShownHeight(accountId: string): RefObject<HTMLElement | null> {
  const tile = useRef<HTMLElement>(null)
  useEffect(() => {
    const { current } = tile
    if (!current) return
    // Taken as visible until the observer first reports, so that the picture is not held back at
    // the start.
    let isInSight = true
    // Measured in device pixels: a tile 180 high on a screen with ratio 2 asks for 360. Scrolled
    // out of sight or in a hidden window it asks for 0.
    const tell = () => showMember(accountId, isInSight && !document.hidden ? current.clientHeight * devicePixelRatio : 0)
    const size = new ResizeObserver(tell)
    size.observe(current)
    const sight = new IntersectionObserver((entries) => {
      // Several changes can come in one batch, and the last one is how things stand now.
      isInSight = entries.at(-1)?.isIntersecting ?? true
      tell()
    })
    sight.observe(current)
    // Hiding the window need not change the tile's size or place, so the observers alone could
    // miss it.
    document.addEventListener('visibilitychange', tell)
    return () => {
      size.disconnect()
      sight.disconnect()
      document.removeEventListener('visibilitychange', tell)
      // A tile that goes away must take back its request, or the member would go on sending at the
      // last height.
      showMember(accountId, 0)
    }
  }, [accountId])
  return tile
}

export function MemberTile({ member, speaks }: { member: Participant; speaks: boolean }) {
  const { stream, connected, camera, sound } = member
  const name = personName(member)
  const tile = useShownHeight(member.accountId)
  // The member's camera flag counts as well as the track, which can outlast the camera. When no
  // picture is shown, the stream is still played as sound, so switching off a camera does not
  // silence anybody.
  const shown = camera && hasPicture(stream) ? stream : null
  return (
    <figure ref={tile} className={join(styles.tile, speaks && styles.speaks)} data-testid="member-tile">
      {shown ? <StreamVideo stream={shown} /> : stream && <StreamSound stream={stream} />}
      {(!shown || !connected) && (
        <span className={styles.nobody}>
          <Avatar name={name} colour={colourOfPerson(member.handle || name)} named={false} />
          {connected ? 'No video' : 'Connecting…'}
        </span>
      )}
      <figcaption>
        {!sound && <SymbolIcon name="mic_off" size={14} />}
        {name}
      </figcaption>
    </figure>
  )
}

/** `arrangement`: a grid fills the room; a column and a row stand beside what is shared. */
export function MeetingTiles({ arrangement, speaking = [] }: { arrangement: 'grid' | 'column' | 'row'; speaking?: readonly string[] }) {
  // The count for the styles includes the user and stops at 9: three others give 4, and eleven
  // others still give 9.
  const participants = useMeetingRoomStore((state) => state.participants)
  return (
    <div className={join(styles.tiles, styles[arrangement])} data-count={Math.min(participants.size + 1, 9)}>
      <OwnTile />
      {[...participants.values()].map((member) => (
        <MemberTile key={member.accountId} member={member} speaks={speaking.includes(member.accountId)} />
      ))}
    </div>
  )
}

/** Whose picture is not shown is heard all the same. */
export function OthersSound({ except }: { except?: string }) {
  const participants = useMeetingRoomStore((state) => state.participants)
  // The excepted member is left out because their own tile already plays them; a second player
  // would double the voice. Members without a stream yet give nothing.
  return [...participants.values()].map(
    ({ accountId, stream }) => accountId !== except && stream && <StreamSound key={accountId} stream={stream} />,
  )
}
