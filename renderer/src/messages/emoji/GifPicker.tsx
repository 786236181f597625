// Moving pictures, searched with the user's own key. The core fetches them: the page may not.
import { type RefObject, useEffect, useState } from 'react'
import type { GifAnswer, GifResult } from '../../../../bridge/families/gif.ts'
import { api } from '../../lib/api/index.ts'
import { Popover } from '../../lib/kit/Popover.tsx'
import styles from './pickers.module.css'

const SEARCH_AFTER_MS = 300
const NEEDS_KEY =
  'GIF search needs a free Tenor API key. Add one in Settings under API keys, then search here. No results are shown until a key is set.'

interface Props {
  anchor: RefObject<Element | null>
  onSelect(url: string, description: string): void
  onClose(): void
}

function Preview({ gif, onSelect }: { gif: GifResult; onSelect: Props['onSelect'] }) {
  const { previewUrl, url, description, width, height } = gif
  const [address, setAddress] = useState<string | null>(null)
  useEffect(() => {
    let made: string | null = null
    let isHere = true
    void api.gif.fetch(previewUrl).then(
      (answer) => {
        if (!isHere || !answer.ok) return
        made = URL.createObjectURL(new Blob([answer.bytes as Uint8Array<ArrayBuffer>], { type: answer.mimeType }))
        setAddress(made)
      },
      () => {},
    )
    return () => {
      isHere = false
      if (made) URL.revokeObjectURL(made)
    }
  }, [previewUrl])
  return (
    <button
      type="button"
      title={description}
      style={{ aspectRatio: width && height ? `${width} / ${height}` : '4 / 3' }}
      onClick={() => onSelect(url, description)}
    >
      {address && <img src={address} alt={description} />}
    </button>
  )
}

export default function GifPicker({ anchor, onSelect, onClose }: Props) {
  const [query, setQuery] = useState('')
  const [answer, setAnswer] = useState<GifAnswer | null>(null)
  useEffect(() => {
    let isNewest = true
    setAnswer(null)
    const search = () =>
      api.gif.search(query).then(
        (found) => isNewest && setAnswer(found),
        () => isNewest && setAnswer({ ok: false, error: '' }),
      )
    const timer = setTimeout(search, query ? SEARCH_AFTER_MS : 0)
    return () => {
      isNewest = false
      clearTimeout(timer)
    }
  }, [query])
  const says = () => {
    if (!answer) return 'Loading…'
    if (answer.ok) return answer.results.length ? null : 'No GIFs found.'
    return 'needsKey' in answer ? NEEDS_KEY : answer.error || 'GIF search failed.'
  }
  return (
    <Popover anchor={anchor} side="above" align="start" label="GIFs" className={styles.gifs} onClose={onClose}>
      <input
        // biome-ignore lint/a11y/noAutofocus: it opens because somebody wants to search
        autoFocus
        type="search"
        className="zv-field"
        aria-label="Search GIFs"
        placeholder="Search GIFs…"
        value={query}
        onChange={(event) => setQuery(event.target.value)}
      />
      <div className={styles.found}>
        {says() && <p>{says()}</p>}
        {answer?.ok && answer.results.map((gif) => <Preview key={gif.id} gif={gif} onSelect={onSelect} />)}
      </div>
      <footer>Powered by Tenor</footer>
    </Popover>
  )
}
