// All applications that the user built, and the one that is open.
import { useEffect } from 'react'
import type { App } from '../../../../shared/automation/apps.ts'
import { formatDay } from '../../lib/dates.ts'
import { countsPerGroup } from '../../lib/services/dashboard.ts'
import { counted, growthOf } from '../dashboard/figures.ts'
import { ModuleDashboard } from '../dashboard/ModuleDashboard.tsx'
import { PickRow, SplitSheet } from '../lib/SplitSheet.tsx'
import { useChosen } from '../lib/useChosen.ts'
import { useTables } from '../lib/useTables.ts'
import { AppEditor } from './AppEditor.tsx'
import { useAppsStore } from './appsStore.ts'

const describeSize = (components: readonly unknown[]) => (components.length ? counted(components.length, 'component') : 'Nothing on it yet')

function Overview({ apps, onOpen, onNew }: { apps: readonly App[]; onOpen: (id: string) => void; onNew: () => unknown }) {
  const { points, ...growth } = growthOf(apps)
  const components = apps.flatMap((app) => app.components)
  return (
    <ModuleDashboard
      moduleKey="build"
      title="Build"
      subtitle="Compose an internal tool from typed components, then run it, no code"
      icon="construction"
      accentClass="emerald"
      stats={[
        { icon: 'widgets', label: 'Apps', tone: 'emerald', ...growth },
        { icon: 'extension', label: 'Components', tone: 'sky', value: components.length },
        { icon: 'functions', label: 'Avg per app', tone: 'stone', value: apps.length ? Math.round(components.length / apps.length) : 0 },
      ]}
      timeline={{
        title: 'Apps created',
        points,
        tone: 'emerald',
        unit: 'apps',
        bucketLabel: 'last 8 weeks',
        emptyHint: 'Build your first app to see it appear here.',
      }}
      breakdown={{
        title: 'Components by type',
        items: countsPerGroup(components, ({ type }) => type.charAt(0).toUpperCase() + type.slice(1)).map((item) => ({
          ...item,
          tone: 'emerald' as const,
        })),
        emptyHint: 'No components yet.',
      }}
      recentItems={{
        label: 'Your apps',
        items: apps.slice(0, 6).map((app) => ({
          id: app.id,
          title: app.name,
          subtitle: describeSize(app.components),
          meta: `Updated ${formatDay(app.updatedAt)}`,
          onOpen: () => onOpen(app.id),
        })),
        onCreate: onNew,
        createLabel: 'New app',
        emptyHint: 'No apps yet. Create one, drop in components, then hit Preview to run it.',
      }}
    />
  )
}

export default function BuildScreen() {
  const { apps, loaded, error } = useAppsStore()
  const { tables } = useTables()
  const {
    chosen: app,
    choose,
    create,
    trouble,
  } = useChosen(apps, 'build', 'an app', () => useAppsStore.getState().create({ name: 'New app' }))
  useEffect(() => void useAppsStore.getState().load(), [])

  return (
    <SplitSheet
      testId="build-screen"
      entity={{ kind: 'product', id: 'build' }}
      icon="construction"
      tone="emerald"
      title="OmbrixBuild"
      line="Build internal tools without code."
      newLabel="New app"
      onNew={create}
      loaded={loaded}
      errors={[error && `Could not load apps: ${error}`, trouble]}
      isChosen={app !== undefined}
      onOverview={() => choose(null)}
      rows={apps.map(({ id, name, icon, components }) => (
        <PickRow
          key={id}
          icon={icon}
          title={name || 'Untitled app'}
          detail={describeSize(components)}
          isOn={id === app?.id}
          onClick={() => choose(id)}
        />
      ))}
    >
      {app ? (
        <AppEditor key={app.id} app={app} tables={tables} onDeleted={() => choose(null)} />
      ) : (
        loaded && <Overview apps={apps} onOpen={choose} onNew={create} />
      )}
    </SplitSheet>
  )
}
