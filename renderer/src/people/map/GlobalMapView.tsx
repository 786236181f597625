// The people and offices of an organisation on the map of the world, with the light that falls on it now.
import { memo, useMemo, useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import { localDay, type Place, type SkyClass, skyClassesAt, subsolarPoint } from '../../../../shared/people/daylight.ts'
import { dayOf } from '../../../../shared/people/team.ts'
import { LAND, MAP_COLUMNS, MAP_ROWS, placeOnMap } from '../../../../shared/people/worldMap.ts'
import type { Office } from '../../../../shared/service/orgs.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { colourOfPerson, initialsOf } from '../../lib/kit/Avatar.tsx'
import { join } from '../../lib/kit/join.ts'
import { toneStyle } from '../../lib/kit/tones.ts'
import { PRESENCE } from '../../lib/stores/presence.ts'
import { byStatusAndName, type LivePeople, type LivePerson, nameOf } from '../livePeople.ts'
import styles from './map.module.css'
import { hourText, PersonCard, PersonRow, type ViewProps } from './pieces.tsx'

const SKY: readonly SkyClass[] = ['lit', 'twilight', 'night']
const percent = (share: number) => `${share * 100}%`
const styleAt = (place: Place) => {
  const { x, y } = placeOnMap(place)
  return { left: percent(x), top: percent(y) }
}

/** The night side as an area: its edge has one latitude at each longitude. */
function nightPath(instant: number): string {
  const sun = subsolarPoint(instant)
  const tilt = Math.tan((sun.lat * Math.PI) / 180) || Number.EPSILON
  const edge = Array.from({ length: MAP_COLUMNS + 1 }, (_, column) => {
    const lng = (column / MAP_COLUMNS) * 360 - 180
    const lat = (Math.atan(-Math.cos(((lng - sun.lng) * Math.PI) / 180) / tilt) * 180) / Math.PI
    return `${column} ${(placeOnMap({ lat, lng: 0 }).y * MAP_ROWS).toFixed(2)}`
  })
  // In the northern winter the night lies around the north pole.
  const pole = sun.lat < 0 ? 0 : MAP_ROWS
  return `M0 ${pole}L${edge.join('L')}L${MAP_COLUMNS} ${pole}Z`
}

/** All dots of one light are one path: two thousand circles would be two thousand elements. */
const Land = memo(function Land({ minute }: { minute: number }) {
  const paths = useMemo(() => {
    const classAt = skyClassesAt(minute)
    const drawn: Record<SkyClass, string> = { lit: '', twilight: '', night: '' }
    for (const cell of LAND) drawn[classAt(cell)] += `M${cell.column + 0.5} ${cell.row + 0.5}h0`
    return drawn
  }, [minute])
  return (
    <svg viewBox={`0 0 ${MAP_COLUMNS} ${MAP_ROWS}`} preserveAspectRatio="none" aria-hidden="true">
      <path className={styles.shade} d={nightPath(minute)} />
      <g fill="none" strokeLinecap="round">
        {SKY.map((light) => (
          <path key={light} className={styles[light]} d={paths[light]} />
        ))}
      </g>
    </svg>
  )
})

function Sky({ now }: { now: number }) {
  const sun = subsolarPoint(now)
  return (
    <>
      <span className={join(styles.sky, styles.sun)} style={styleAt(sun)}>
        <SymbolIcon name="light_mode" size={16} />
      </span>
      <span className={join(styles.sky, styles.moon)} style={styleAt({ lat: -sun.lat, lng: ((sun.lng + 360) % 360) - 180 })}>
        <SymbolIcon name="bedtime" size={16} />
      </span>
    </>
  )
}

type Selected = { kind: 'office' | 'person'; id: string }

interface PopoverProps extends ViewProps {
  selected: Selected
  onClose(): void
}
const TOP_SHARE = 0.34
const EDGE_SHARE = 0.14

function MapPopover({ selected, data, now, onClose }: PopoverProps) {
  const person = selected.kind === 'person' ? data.people.find(({ accountId }) => accountId === selected.id) : undefined
  const office = selected.kind === 'office' ? data.offices.find(({ id }) => id === selected.id) : undefined
  const { lat, lng } = person ?? office ?? { lat: null, lng: null }
  if (lat === null || lng === null) return null
  const { x, y } = placeOnMap({ lat, lng })
  const isBelow = y < TOP_SHARE
  const people = office ? data.people.filter(({ officeId }) => officeId === office.id).sort(byStatusAndName) : []
  return (
    <>
      <button type="button" className={styles.backdrop} aria-label="Close" tabIndex={-1} onClick={onClose} />
      <section
        className={join(styles.card, isBelow ? styles.below : styles.above)}
        style={{ left: percent(Math.min(1 - EDGE_SHARE, Math.max(EDGE_SHARE, x))), top: percent(y) }}
        aria-label={person ? nameOf(person) : office?.name}
      >
        {person && <PersonCard person={person} now={now} />}
        {office && (
          <>
            <b>{office.name}</b>
            <p className={styles.about}>{counted(people.length, 'person', 'people')}</p>
            <ul>
              {people.map((one) => (
                <PersonRow key={one.accountId} person={one} now={now} />
              ))}
            </ul>
            {!people.length && <p className={styles.about}>No one here yet.</p>}
          </>
        )}
      </section>
    </>
  )
}

const isPlaced = ({ lat, lng }: Pick<Office, 'lat' | 'lng'>) => lat !== null && lng !== null

/** Whoever has an office on the map stands in its pin. */
export function peopleWithOwnPin({ people, offices }: LivePeople): LivePerson[] {
  const placed = new Set(offices.filter(isPlaced).map(({ id }) => id))
  return people.filter((person) => isPlaced(person) && !(person.officeId && placed.has(person.officeId)))
}

function OfficePin({ office, data, now, on, onClick }: ViewProps & { office: Office; on: boolean; onClick: () => void }) {
  const { name, lat, lng, tzOffsetMin, workStart, workEnd, accent } = office
  if (lat === null || lng === null) return null
  const count = data.people.filter(({ officeId }) => officeId === office.id).length
  const work = { start: workStart ?? data.defaultHours.start, end: workEnd ?? data.defaultHours.end }
  const day = localDay({ lat, lng }, tzOffsetMin, now, work)
  const words = `${name} — ${counted(count, 'person', 'people')} · ${day.label}, ${hourText(day.hour)} local`
  return (
    <button
      type="button"
      className={join(styles.pin, styles.office, on && styles.on)}
      style={{ ...styleAt({ lat, lng }), ...(accent && { background: accent }) }}
      aria-label={words}
      data-tip={words}
      onClick={onClick}
    >
      {count}
    </button>
  )
}

function PersonPin({ person, now, on, onClick }: { person: LivePerson; now: number; on: boolean; onClick: () => void }) {
  const { lat, lng, handle, liveStatus, city } = person
  if (lat === null || lng === null) return null
  const isWorking = dayOf({ ...person, tzOffsetMin: person.tzOffsetMin ?? 0 }, now)?.working
  const words = `${nameOf(person)} — ${PRESENCE[liveStatus].label}${city ? ` · ${city}` : ''}`
  return (
    <button
      type="button"
      className={join('tinted', styles.pin, !isWorking && styles.dimmed, on && styles.on)}
      style={{ ...styleAt({ lat, lng }), '--tint': colourOfPerson(handle) } as object}
      aria-label={words}
      data-tip={words}
      onClick={onClick}
    >
      {initialsOf(nameOf(person)).slice(0, 2)}
      <i style={toneStyle(PRESENCE[liveStatus].tone)} />
    </button>
  )
}

export function GlobalMapView({ data, now }: ViewProps) {
  const [selected, setSelected] = useState<Selected | null>(null)
  const isOn = (kind: Selected['kind'], id: string) => selected?.kind === kind && selected.id === id
  return (
    <div className={styles.world} data-testid="world-map">
      <Land minute={now} />
      <Sky now={now} />
      {data.offices.map((office) => (
        <OfficePin
          key={office.id}
          {...{ office, data, now }}
          on={isOn('office', office.id)}
          onClick={() => setSelected({ kind: 'office', id: office.id })}
        />
      ))}
      {peopleWithOwnPin(data).map((person) => (
        <PersonPin
          key={person.accountId}
          {...{ person, now }}
          on={isOn('person', person.accountId)}
          onClick={() => setSelected({ kind: 'person', id: person.accountId })}
        />
      ))}
      {selected && <MapPopover {...{ selected, data, now }} onClose={() => setSelected(null)} />}
    </div>
  )
}
