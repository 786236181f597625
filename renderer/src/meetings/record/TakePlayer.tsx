// Plays the kept recording of a meeting, each speaker's part by itself.
import { useEffect, useState } from 'react'
import { formatElapsed } from '../../../../shared/meetings/records.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { loadTakes } from './loadTakes.ts'
import styles from './transcript.module.css'

interface Take {
  label: string
  address: string
}

export function TakePlayer({ meetingId }: { meetingId: string }) {
  const [takes, setTakes] = useState<readonly Take[] | null>(null)
  useEffect(() => () => takes?.forEach(({ address }) => void URL.revokeObjectURL(address)), [takes])
  const load = async () => {
    const found: Take[] = []
    try {
      for await (const { speaker, offsetMs, mimeType, bytes } of loadTakes(meetingId)) {
        const label = offsetMs >= 1000 ? `${speaker} · from ${formatElapsed(offsetMs)}` : speaker
        found.push({ label, address: URL.createObjectURL(new Blob([new Uint8Array(bytes)], { type: mimeType })) })
      }
    } catch (fault) {
      console.warn('[meetings] a recording could not be read:', fault)
    }
    setTakes(found)
  }
  if (!takes) {
    return (
      <Button icon="play_arrow" className={styles.listen} onClick={() => void load()}>
        Listen to the recording
      </Button>
    )
  }
  if (!takes.length) return <p className={styles.quiet}>The recording could not be read.</p>
  return takes.map(({ label, address }) => (
    <figure key={address} className={styles.take}>
      <figcaption>{label}</figcaption>
      {/* biome-ignore lint/a11y/useMediaCaption: its words are what is missing */}
      <audio src={address} controls />
    </figure>
  ))
}
