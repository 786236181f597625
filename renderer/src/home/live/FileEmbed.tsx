// One work widget that lives in Files.
import { useLayoutEffect, useMemo, useRef, useState } from 'react'
import { widgetFromWidgetFile } from '../../../../shared/widgetFiles.ts'
import { DocFiledInChip } from '../../documents/index.ts'
import { useWidgetFileStore } from '../../lib/stores/widgetFiles.ts'
import { PresentationContext } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBody } from '../../lib/widgetFrame/WidgetBody.tsx'
import { useEmbedded } from './DeskObjectEmbed.tsx'
import { EmbedEmptyState, EmbedLoading, LiveCard } from './EmbedEmptyState.tsx'
import styles from './live.module.css'
import { useAnswer } from './useAnswer.ts'

export function FileEmbed({ fileId, onChoose }: { fileId: string | null; onChoose?: () => unknown }) {
  const file = useWidgetFileStore(({ files }) => files.get(fileId ?? ''))
  const loaded = useAnswer(fileId, (id) => useWidgetFileStore.getState().load(id))
  const embedded = useEmbedded()
  const place = useRef<HTMLDivElement>(null)
  const [size, setSize] = useState({ width: 480, height: 320 })
  const isShown = !!file && !file.trashed
  useLayoutEffect(() => {
    const own = place.current
    if (!own || !isShown) return
    const observer = new ResizeObserver(() => setSize({ width: Math.round(own.clientWidth), height: Math.round(own.clientHeight) }))
    observer.observe(own)
    return () => observer.disconnect()
  }, [isShown])
  const widget = useMemo(() => file && widgetFromWidgetFile(file, size), [file, size])

  if (!fileId) {
    const hint = 'Drag one from the side menu, or choose one you already have.'
    return <EmbedEmptyState icon="widgets" title="No work widget yet" hint={hint} action="Choose a work widget" onChoose={onChoose} />
  }
  if (!file && loaded === undefined) return <EmbedLoading />
  if (!widget || !isShown) {
    const hint = 'It was trashed or has not synced to this device yet.'
    return <EmbedEmptyState icon="help_outline" title="That work widget is gone" hint={hint} action="Choose another" onChoose={onChoose} />
  }
  return (
    <LiveCard>
      <div ref={place} className={styles.body}>
        <PresentationContext value={embedded}>
          <WidgetBody widget={widget} />
        </PresentationContext>
      </div>
      <footer className={styles.foot}>
        <DocFiledInChip documentId={fileId} compact />
      </footer>
    </LiveCard>
  )
}
