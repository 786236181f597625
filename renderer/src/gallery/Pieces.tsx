// The brand, the catalogues' pictures and the pieces that hubs and dashboards are made of.
import { BrandLogo } from '../lib/brand/BrandLogo.tsx'
import { BrandWordmark } from '../lib/brand/BrandWordmark.tsx'
import { EntityIcon } from '../lib/catalogue/EntityIcon.tsx'
import { EntityTile } from '../lib/catalogue/EntityTile.tsx'
import { APPS, TOOLS } from '../lib/catalogue/entries.ts'
import { PresetGrid } from '../lib/catalogue/PresetGrid.tsx'
import { CONNECTED_APP_PRESETS } from '../lib/catalogue/presets.ts'
import { Button } from '../lib/kit/Button.tsx'
import { burstCelebration } from '../lib/page/burstCelebration.ts'
import { ListRow } from '../lib/page/ListRow.tsx'
import { MetricTile } from '../lib/page/MetricTile.tsx'
import { PageHeader } from '../lib/page/PageHeader.tsx'
import { SectionCard } from '../lib/page/SectionCard.tsx'
import { Sparkline } from '../lib/page/Sparkline.tsx'

const none = () => {}

export function Pieces() {
  return (
    <div style={{ display: 'grid', gridTemplateColumns: '1fr 1fr 1fr', gap: 12, gridColumn: '1 / -1' }}>
      <div style={{ display: 'flex', gap: 24, alignItems: 'center', gridColumn: '1 / -1' }}>
        <BrandLogo height={64} />
        <BrandWordmark height={72} />
        <BrandWordmark />
        <BrandLogo height={24} color="var(--text)" motion="off" />
      </div>
      <div style={{ gridColumn: '1 / -1' }}>
        <PageHeader
          title="Home"
          greeting="Good morning, Ada"
          actions={<Button onClick={(event) => burstCelebration(event.clientX, event.clientY)}>Celebrate</Button>}
        />
      </div>
      <MetricTile icon="checklist" label="Open desks" value={12} delta={{ dir: 'up', text: '3 this week' }} hint="4 need attention" />
      <MetricTile icon="timer" label="Hours in focus" value="7.5" tone="emerald" delta={{ dir: 'flat', text: 'as before' }} />
      <SectionCard title="Rooms" entity={{ kind: 'app', id: 'ombridesk' }} action={{ label: 'See all', onClick: none }}>
        <ListRow icon="meeting_room" title="Mill Lane" trailing="3 desks" onClick={none} active />
        <ListRow icon="desktop_windows" title="Studio opening" depth={1} onClick={none} trailing={<Sparkline points={[1, 4, 2, 6]} />} />
      </SectionCard>
      <SectionCard title="Products" icon="apps" className="">
        <div style={{ display: 'flex', flexWrap: 'wrap', gap: 10 }}>
          {Object.keys(APPS).map((id) => (
            <EntityIcon key={id} kind="app" id={id} label={id} />
          ))}
          {Object.keys(TOOLS).map((id) => (
            <EntityTile key={id} kind="tool" id={id} />
          ))}
        </div>
      </SectionCard>
      <div style={{ gridColumn: 'span 2' }}>
        <PresetGrid
          presets={CONNECTED_APP_PRESETS}
          existingUrls={new Set([CONNECTED_APP_PRESETS[0]?.url ?? ''])}
          busyId="notion"
          onAdd={none}
        />
      </div>
    </div>
  )
}
