import { type PointerEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { openAddress } from '../../lib/services/openAddress.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { recordContentStep } from '../kit/contentStep.ts'
import { mergeFields } from '../kit/mergeEdits.ts'
import { readLocation } from './location.ts'
import { ATTRIBUTION, findPlace, placeAddress, tileAddress } from './mapService.ts'
import { clampZoom, fromPixels, mapTilesForView, type Place, toPixels } from './mapTiles.ts'
import styles from './place.module.css'

type Search = { state: 'idle' | 'searching' } | { state: 'none'; query: string } | { state: 'failed'; error: string }

export default function LocationMapWidget({ widget, inline }: WidgetBodyProps) {
  const { editable } = usePresentation()
  const { query, pin, label, zoom } = readLocation(widget.content)
  const [words, setWords, , spend] = useKeptWords(`place ${widget.id}`, query)
  const [search, setSearch] = useState<Search>({ state: 'idle' })
  /** Each place that is found is shown anew, also when it is the same one. */
  const [finds, setFinds] = useState(0)
  const running = useRef<AbortController>(undefined)
  useEffect(() => () => running.current?.abort(), [])

  /** What else stands in the content stays. */
  function save(part: Record<string, unknown>) {
    const stored = parseJson(widget.content)
    const content = JSON.stringify({ ...(isObject(stored) ? stored : {}), ...part })
    if ('query' in part) {
      recordContentStep({ widgetId: widget.id, label: 'Find a place', before: widget.content, after: content, merge: mergeFields })
    }
    return useWidgetStore.getState().update(widget.id, { content })
  }
  async function find() {
    const asked = words.trim()
    if (!asked) return
    running.current?.abort()
    const own = new AbortController()
    running.current = own
    const { signal } = own
    setSearch({ state: 'searching' })
    try {
      const found = await findPlace(asked, signal)
      if (signal.aborted) return
      setSearch(found ? { state: 'idle' } : { state: 'none', query: asked })
      if (!found) return
      setFinds((before) => before + 1)
      await save({ query: asked, zoom, ...found })
      spend()
    } catch (error) {
      if (!signal.aborted) setSearch({ state: 'failed', error: error instanceof Error ? error.message : String(error) })
    }
  }
  const busy = search.state === 'searching'
  return (
    <WidgetBodyFrame widget={widget} label="Map" inline={inline} flush>
      <div className={styles.place}>
        {editable && (
          <form
            className={styles.search}
            onSubmit={(event) => {
              event.preventDefault()
              if (!words.trim()) event.currentTarget.querySelector('input')?.focus()
              void find()
            }}
          >
            <SymbolIcon name="location_on" size={18} />
            <input
              className="zv-field"
              aria-label="Address or place"
              placeholder="Search an address or place"
              value={words}
              onChange={(event) => setWords(event.target.value)}
            />
            <Button small type="submit" icon={busy ? 'hourglass_empty' : 'search'} disabled={busy}>
              Find
            </Button>
          </form>
        )}
        {pin ? (
          <MapView
            key={`${pin.lat} ${pin.lon} ${finds}`}
            pin={pin}
            name={query}
            zoom={zoom}
            onZoom={editable ? (next) => void save({ zoom: next }) : undefined}
          />
        ) : (
          <Nothing search={search} />
        )}
        {pin && (
          <footer>
            <span>
              {search.state === 'none' && `No match for “${search.query}”`}
              {search.state === 'failed' && 'Couldn’t reach the map service'}
              {(search.state === 'idle' || busy) && (label || 'Dropped pin')}
            </span>
            <small>{ATTRIBUTION}</small>
          </footer>
        )}
      </div>
    </WidgetBodyFrame>
  )
}

function Nothing({ search }: { search: Search }) {
  const [text, more] = {
    idle: ['Search an address to put it on the map.'],
    searching: ['Looking it up…'],
    none: [`No match for “${'query' in search ? search.query : ''}”`, 'Try adding the suburb or postcode.'],
    failed: ['Couldn’t reach the map service', 'error' in search ? search.error : ''],
  }[search.state]
  return (
    <div className={styles.nothing} role="status">
      <SymbolIcon name="map" size={24} />
      <p>{text}</p>
      {more && <small>{more}</small>}
    </div>
  )
}

interface MapViewProps {
  pin: Place
  name: string
  zoom: number
  onZoom?: (zoom: number) => void
}
function MapView({ pin, name, zoom: stored, onZoom }: MapViewProps) {
  const map = useRef<HTMLDivElement>(null)
  const [size, setSize] = useState({ width: 0, height: 0 })
  const [centre, setCentre] = useState(pin)
  const [own, setOwn] = useState(stored)
  const zoom = onZoom ? stored : own
  const [failed, setFailed] = useState<ReadonlySet<string>>(new Set())
  const from = useRef<{ x: number; y: number; at: { x: number; y: number } } | null>(null)

  const change = (by: number) => (onZoom ?? setOwn)(clampZoom(zoom + by))
  const latest = useRef(change)
  latest.current = change
  useLayoutEffect(() => {
    const element = map.current
    if (!element) return
    const measure = () => setSize({ width: element.clientWidth, height: element.clientHeight })
    const watcher = new ResizeObserver(measure)
    watcher.observe(element)
    measure()
    // On the element itself: the desk would zoom as well.
    const turn = (event: WheelEvent) => {
      event.preventDefault()
      event.stopPropagation()
      if (event.deltaY) latest.current(event.deltaY < 0 ? 1 : -1)
    }
    element.addEventListener('wheel', turn, { passive: false })
    return () => {
      watcher.disconnect()
      element.removeEventListener('wheel', turn)
    }
  }, [])

  function begin(event: PointerEvent<HTMLDivElement>) {
    if (event.button !== 0 || (event.target as Element).closest('button')) return
    event.stopPropagation()
    event.currentTarget.setPointerCapture(event.pointerId)
    from.current = { x: event.clientX, y: event.clientY, at: toPixels(centre, zoom) }
  }
  function go({ clientX, clientY, currentTarget: element }: PointerEvent<HTMLDivElement>) {
    if (!from.current) return
    const scale = element.getBoundingClientRect().width / element.clientWidth || 1
    const { x, y, at } = from.current
    setCentre(fromPixels({ x: at.x - (clientX - x) / scale, y: at.y - (clientY - y) / scale }, zoom))
  }
  const end = () => {
    from.current = null
  }
  const tiles = size.width ? mapTilesForView(centre, zoom, size) : []
  const [middle, spot] = [toPixels(centre, zoom), toPixels(pin, zoom)]
  const left = spot.x - middle.x + size.width / 2
  const top = spot.y - middle.y + size.height / 2
  const hasNoTiles = tiles.length > 0 && tiles.every(({ key }) => failed.has(key))
  const isSeen = left >= 0 && top >= 0 && left <= size.width && top <= size.height
  return (
    <div ref={map} className={styles.map} onPointerDown={begin} onPointerMove={go} onPointerUp={end} onPointerCancel={end}>
      {tiles.map((tile) => (
        <img
          key={tile.key}
          src={tileAddress(tile)}
          crossOrigin="anonymous"
          alt=""
          draggable={false}
          hidden={failed.has(tile.key)}
          style={{ transform: `translate(${Math.round(tile.left)}px, ${Math.round(tile.top)}px)` }}
          onError={() => setFailed((now) => new Set(now).add(tile.key))}
        />
      ))}
      {/* On an empty ground a pin says nothing, and lies on the sentence that does. */}
      {isSeen && !hasNoTiles && (
        <i className={styles.pin} style={{ left, top }}>
          <SymbolIcon name="location_on" size={32} filled />
        </i>
      )}
      {hasNoTiles && <p className={styles.broken}>Map tiles couldn’t load. The location is saved.</p>}
      {!isSeen && size.width > 0 && (
        <Button small className={styles.back} onClick={() => setCentre(pin)}>
          Back to {name || 'the pin'}
        </Button>
      )}
      <div className={styles.controls}>
        <IconButton small icon="add" label="Zoom in" onClick={() => change(1)} />
        <IconButton small icon="remove" label="Zoom out" onClick={() => change(-1)} />
        <IconButton small icon="open_in_new" label="Open in OpenStreetMap" onClick={() => void openAddress(placeAddress(centre, zoom))} />
      </div>
    </div>
  )
}
