// A voice note: its loudness as bars that are also the place to jump in, and how long it takes.
import { useEffect, useRef, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import styles from './message.module.css'

const BARS = 40

async function loudnessOf(address: string): Promise<number[]> {
  const bytes = await (await fetch(address)).arrayBuffer()
  const sound = await new OfflineAudioContext(1, 1, 8000).decodeAudioData(bytes)
  const samples = sound.getChannelData(0)
  const size = Math.max(1, Math.floor(samples.length / BARS))
  const peaks = Array.from({ length: BARS }, (_, bar) => {
    let peak = 0
    for (let at = bar * size; at < (bar + 1) * size; at += 8) peak = Math.max(peak, Math.abs(samples[at] ?? 0))
    return peak
  })
  const loudest = Math.max(0.01, ...peaks)
  return peaks.map((peak) => peak / loudest)
}
const clock = (seconds: number) => `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, '0')}`

export function VoicePlayer({ address, durationMs = 0 }: { address: string | null | undefined; durationMs?: number }) {
  const audio = useRef<HTMLAudioElement>(null)
  const [bars, setBars] = useState<readonly number[]>([])
  const [isPlaying, setPlaying] = useState(false)
  const [at, setAt] = useState(0)
  const length = durationMs / 1000
  useEffect(() => {
    let isHere = true
    if (address) {
      loudnessOf(address).then(
        (found) => isHere && setBars(found),
        () => {},
      )
    }
    return () => {
      isHere = false
    }
  }, [address])
  const toggle = () => {
    const player = audio.current
    if (!player) return
    if (player.paused) player.play().catch(() => setPlaying(false))
    else player.pause()
  }
  const share = length ? at / length : 0
  return (
    <div className={styles.voice}>
      <button
        type="button"
        className={styles.play}
        disabled={!address}
        aria-label={isPlaying ? 'Pause' : 'Play the voice note'}
        onClick={toggle}
      >
        <SymbolIcon name={isPlaying ? 'pause' : 'play_arrow'} size={20} filled />
      </button>
      <span className={styles.bars}>
        {Array.from({ length: BARS }, (_, bar) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
          <i key={bar} className={bar / BARS < share ? styles.heard : undefined} style={{ height: 3 + (bars[bar] ?? 0) * 19 }} />
        ))}
        <input
          type="range"
          aria-label="Place in the voice note"
          min={0}
          max={length || 1}
          step={0.1}
          value={at}
          onChange={(event) => {
            const next = Number(event.target.value)
            setAt(next)
            if (audio.current) audio.current.currentTime = next
          }}
        />
      </span>
      <small>{clock(isPlaying || at ? at : length)}</small>
      {address && (
        // biome-ignore lint/a11y/useMediaCaption: a spoken note has none
        <audio
          ref={audio}
          src={address}
          preload="metadata"
          onPlay={() => setPlaying(true)}
          onPause={() => setPlaying(false)}
          onEnded={() => setAt(0)}
          onTimeUpdate={(event) => setAt(event.currentTarget.currentTime)}
        />
      )}
    </div>
  )
}
