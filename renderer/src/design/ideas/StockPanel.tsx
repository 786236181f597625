// Free photos from the web.
import { useEffect, useState } from 'react'
import type { StockPhoto } from '../../../../bridge/families/design.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { useDesign, useDesignSession } from '../editor/session.ts'
import { placePhoto, searchPhotos } from './actions.ts'
import styles from './ideas.module.css'

/** The page itself reaches no other site: small pictures come through the core too. */
function Thumb({ photo: { thumb } }: { photo: StockPhoto }) {
  const [source, setSource] = useState('')
  useEffect(() => {
    let isOpen = true
    api.design.fetchImage({ url: thumb }).then(
      (answer) => isOpen && answer.ok && setSource(answer.dataUrl),
      (fault: unknown) => console.error('[design] a small picture could not be loaded', fault),
    )
    return () => {
      isOpen = false
    }
  }, [thumb])
  return source ? <img src={source} alt="" draggable={false} /> : <i />
}

export function StockPanel() {
  const session = useDesignSession()
  const busy = useDesign((state) => state.busy)
  const notice = useDesign((state) => state.notice)
  const [query, setQuery] = useState('')
  const [photos, setPhotos] = useState<readonly StockPhoto[]>([])
  const search = async () => setPhotos(await searchPhotos(session, query))
  return (
    <form
      className={styles.stock}
      data-testid="design-stock"
      onSubmit={(event) => {
        event.preventDefault()
        if (!busy) void search()
      }}
    >
      <div className={styles.search}>
        <input
          className="zv-field"
          aria-label="Search free photos"
          // biome-ignore lint/a11y/noAutofocus: there is nothing else to do at first
          autoFocus
          placeholder="Search free photos (e.g. mountains, office, coffee)"
          value={query}
          onChange={(event) => setQuery(event.target.value)}
        />
        <Button type="submit" disabled={!!busy || !query.trim()}>
          Search
        </Button>
      </div>
      {(busy || notice) && <p role="status">{busy ?? notice}</p>}
      {photos.length > 0 && (
        <div className={styles.photos}>
          {photos.map((photo) => (
            <button
              key={photo.id}
              type="button"
              aria-label={photo.alt || `Photo by ${photo.photographer}`}
              data-tip={photo.alt || `Photo by ${photo.photographer}`}
              disabled={!!busy || session.readOnly}
              onClick={() => void placePhoto(session, photo)}
            >
              <Thumb photo={photo} />
            </button>
          ))}
        </div>
      )}
      <small>Photos from Pexels. A free Pexels API key (Settings → AI · API keys) enables search.</small>
    </form>
  )
}
