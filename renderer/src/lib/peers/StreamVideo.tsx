// Shows a stream, or only plays its sound.
import { useEffect, useRef } from 'react'
import { join } from '../kit/join.ts'
import styles from './peers.module.css'

interface Props {
  stream: MediaStream
  /** The own picture: without it the user would hear themselves. */
  muted?: boolean
  mirrored?: boolean
  /** Whole instead of cropped, for screens. */
  whole?: boolean
  className?: string
}

function play(element: HTMLMediaElement, stream: MediaStream): () => void {
  element.srcObject = stream
  const start = () => void element.play().catch(() => {})
  start()
  // What is refused at first works once something has arrived.
  element.addEventListener('loadedmetadata', start, { once: true })
  return () => {
    element.removeEventListener('loadedmetadata', start)
    element.srcObject = null
  }
}

export function StreamVideo({ stream, muted = false, mirrored, whole, className }: Props) {
  const video = useRef<HTMLVideoElement>(null)
  useEffect(() => {
    // Sound that nobody hears would be worked on all the same.
    const shown = muted ? new MediaStream(stream.getVideoTracks()) : stream
    return video.current ? play(video.current, shown) : undefined
  }, [stream, muted])
  return (
    <video
      ref={video}
      playsInline
      muted={muted}
      className={join(styles.video, mirrored && styles.mirrored, whole && styles.whole, className)}
    />
  )
}

/** Recordings of the other side stay empty unless something plays it. */
export function StreamSound({ stream }: { stream: MediaStream }) {
  const audio = useRef<HTMLAudioElement>(null)
  useEffect(() => (audio.current ? play(audio.current, stream) : undefined), [stream])
  // biome-ignore lint/a11y/useMediaCaption: a person who speaks now
  return <audio ref={audio} />
}
