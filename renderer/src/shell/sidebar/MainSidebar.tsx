// All the places of the window in six areas that fold. An area shows as soon as the window has one of its pages.
import { useState } from 'react'
import { isObject } from '../../../../shared/records/common.ts'
import { listDesks } from '../../lib/services/deskNodes.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { hasScreen } from '../../lib/view/screen.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { Segment } from '../../lib/view/views.ts'
import { AppsArea } from './AppsArea.tsx'
import { ConnectedAppsArea } from './ConnectedAppsArea.tsx'
import styles from './MainSidebar.module.css'
import { NavAreaSection, type NavAreaSectionProps } from './NavAreaSection.tsx'
import { NavRow } from './NavItems.tsx'
import { firstPlaces, lastPlaces, type Place, placesOf } from './places.ts'
import { SideMenuWidgetLists } from './SideMenuWidgetLists.tsx'

type AreaId = 'desk' | 'apps' | 'widgets' | 'connected' | 'people' | 'brain'
const storageKey = 'zv.sidebar.areas'
const firstOpen: Record<AreaId, boolean> = { desk: true, apps: true, widgets: false, connected: false, people: false, brain: false }

function readAreas(): Record<AreaId, boolean> {
  const stored = readStored(storageKey)
  const known = Object.entries(isObject(stored) ? stored : {}).filter(([id, open]) => id in firstOpen && typeof open === 'boolean')
  return { ...firstOpen, ...Object.fromEntries(known) }
}

export function MainSidebar() {
  const [areas, setAreas] = useState(readAreas)
  const area = (id: AreaId) => ({
    open: areas[id],
    onToggle() {
      const next = { ...areas, [id]: !areas[id] }
      setAreas(next)
      writeStored(storageKey, next)
    },
  })
  const { goHome, goOffice, goOmbriPeople, goZuderUvoze, goFiles } = useViewStore.getState()
  return (
    <>
      <NavAreaSection label="Desk" icon="desktop_windows" onActivate={goHome} {...area('desk')}>
        <DeskRows />
      </NavAreaSection>
      <NavAreaSection label="Apps" icon="apps" onActivate={() => goOffice()} {...area('apps')}>
        <AppsArea />
      </NavAreaSection>
      <NavAreaSection label="Work widgets" icon="widgets" onActivate={() => goFiles({ only: 'widgets' })} {...area('widgets')}>
        <SideMenuWidgetLists />
      </NavAreaSection>
      {hasScreen('connected-app') && (
        <NavAreaSection label="Connected apps" icon="hub" {...area('connected')}>
          <ConnectedAppsArea />
        </NavAreaSection>
      )}
      <SegmentArea segment="ombripeople" label="People" icon="groups" onOpen={goOmbriPeople} {...area('people')} />
      <SegmentArea segment="zuderuvoze" label="OmbrixBrain" icon="neurology" onOpen={goZuderUvoze} {...area('brain')} />
    </>
  )
}

interface SegmentAreaProps extends Omit<NavAreaSectionProps, 'onActivate' | 'children'> {
  segment: Segment
  onOpen: () => void
}

function SegmentArea({ segment, onOpen, ...area }: SegmentAreaProps) {
  const places = placesOf(segment)
  if (!places.length) return null
  return (
    <NavAreaSection {...area} {...(hasScreen(segment) && { onActivate: () => onOpen() })}>
      <PlaceRows places={places} />
    </NavAreaSection>
  )
}

function DeskRows() {
  // As many as the page behind it lists: plans are rooms too.
  const rooms = useNodeStore(({ nodes }) => nodes.filter(({ kind, archived }) => kind === 'folder' && !archived).length)
  const desks = useNodeStore(({ nodes }) => listDesks(nodes).filter(({ archived }) => !archived).length)
  return (
    <>
      <PlaceRows places={firstPlaces} counts={{ rooms, desks }} />
      <hr className={styles.line} />
      <PlaceRows places={[...placesOf('ombridesk'), ...lastPlaces]} />
    </>
  )
}

function PlaceRows({ places, counts = {} }: { places: readonly Place[]; counts?: Record<string, number> }) {
  const view = useViewStore((state) => state.view)
  return (
    <ul className={styles.rows} data-lasting>
      {places.map(({ key, icon, label, tone, isActive, go }) => (
        <NavRow key={key} {...{ icon, label, tone }} active={isActive(view)} badge={counts[key]} onClick={go} />
      ))}
    </ul>
  )
}
