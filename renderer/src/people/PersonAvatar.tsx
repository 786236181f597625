// A person's photo or initials, and how they are: a dot at the corner.
import { type CSSProperties, useEffect, useState } from 'react'
import { loadServicePicture } from '../lib/cloud/organisations.ts'
import { Avatar, colourOfPerson } from '../lib/kit/Avatar.tsx'
import { toneStyle } from '../lib/kit/tones.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { PRESENCE, type PresenceStatus } from '../lib/stores/presence.ts'
import { type LivePerson, nameOf } from './livePeople.ts'
import styles from './people.module.css'

/** By path: each is fetched once and stays, since a team has few. */
const photos = new Map<string, Promise<string | null>>()
/** Whoever has none now may have one later. */
const ASK_AGAIN_MS = 60_000
/** Counts up when a photo was changed from here, so that it changes wherever it shows. */
const usePhotoVersions = createWindowStore<{ versions: Readonly<Record<string, number>> }>(() => ({ versions: {} }))

export function renewPhoto(path: string): void {
  photos.delete(path)
  usePhotoVersions.setState(({ versions }) => ({ versions: { ...versions, [path]: (versions[path] ?? 0) + 1 } }))
}

function photoOf(token: string, path: string, version: number): Promise<string | null> {
  const known = photos.get(path)
  if (known) return known
  const asked = loadServicePicture(token, version ? `${path}?v=${version}` : path)
  photos.set(path, asked)
  void asked.then((address) => {
    if (!address) setTimeout(() => photos.get(path) === asked && photos.delete(path), ASK_AGAIN_MS)
  })
  return asked
}

export function usePhoto(path: string | null): string | undefined {
  const token = useAccountStore(({ sessionToken }) => sessionToken)
  const version = usePhotoVersions(({ versions }) => (path && versions[path]) || 0)
  const [photo, setPhoto] = useState<string>()
  useEffect(() => {
    let isWanted = true
    if (!path || !token) return setPhoto(undefined)
    void photoOf(token, path, version).then((address) => isWanted && setPhoto(address ?? undefined))
    return () => {
      isWanted = false
    }
  }, [path, token, version])
  return photo
}

interface Props {
  /** The handle: it decides about the colour. */
  seed: string
  name: string
  size?: number
  photoUrl?: string | null
  status?: PresenceStatus
}
export function PersonAvatar({ seed, name, size = 34, photoUrl = null, status }: Props) {
  const picture = usePhoto(photoUrl)
  return (
    <span className={styles.avatar} style={{ '--size': `${size}px` } as CSSProperties}>
      <Avatar name={name} colour={colourOfPerson(seed)} picture={picture} named={false} />
      {status && <i role="img" aria-label={PRESENCE[status].label} style={toneStyle(PRESENCE[status].tone)} />}
    </span>
  )
}

export const LiveAvatar = ({ person, size }: { person: LivePerson; size?: number }) => (
  <PersonAvatar seed={person.handle} name={nameOf(person)} size={size} photoUrl={person.photoUrl} status={person.liveStatus} />
)
