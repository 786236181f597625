// The header of a widget on the desk: its name, and the buttons that come with the pointer, the keyboard or the active widget.
import { useRef, useState } from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import { fromWidgetFileRef } from '../../../../shared/widgetFiles.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { NameField as AnyNameField, type NameFieldProps } from '../../lib/NameField.tsx'
import { assistant } from '../../lib/services/assistant.ts'
import { useWidgetFilePlacements } from '../../lib/stores/widgetFiles.ts'
import { useWidget, useWidgetStore } from '../../lib/stores/widgets.ts'
import { givenTitle, syncedCopyHint, widgetName } from '../../lib/widgetKinds.ts'
import { renameWidget } from '../menus/objectActions.ts'
import { startConnecting } from '../panels/wires/connect.ts'
import { aiOfWidget, openWidgetAi } from '../templates/ai/widgetAi.ts'
import { arrangement } from './arrangement.ts'
import styles from './FrameControls.module.css'
import { growWidget, shrinkWidget } from './frameActions.ts'
import { setRenaming, useIsAwake, useIsRenaming } from './frameState.ts'
import { type HeaderAction, splitHeaderActions, widthOfButtons } from './headerActions.ts'
import { tellNotSaved } from './moveWidgets.ts'
import { PinZonePopover } from './PinZonePopover.tsx'
import { type Place, usePlace } from './places.ts'
import { removeWidget } from './removeWidget.ts'
import { type OverflowItem, WidgetOverflowMenu } from './WidgetOverflowMenu.tsx'

/** A name needs this much of the header; the buttons share the rest, and never more than three. */
const NAME = 112
const MOST = 72

export function FrameTitle({ id, label }: { id: string; label: string }) {
  const renaming = useIsRenaming(id)
  const widget = useWidget(id)
  if (!renaming || !widget) {
    return (
      <>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the menu renames as well */}
        <span className={styles.title} onDoubleClick={() => setRenaming(id)}>
          {label}
        </span>
        {widget && <CopyMark widget={widget} />}
      </>
    )
  }
  return (
    <NameField
      start={givenTitle(widget.title)}
      keepsFirst
      placeholder={widgetName({ ...widget, title: '' })}
      onSave={(title) => renameWidget(id, title).catch(tellNotSaved)}
      onDone={() => setRenaming(null)}
    />
  )
}

/** Whoever writes here writes on other desks too. */
function CopyMark({ widget }: { widget: Widget }) {
  const placements = useWidgetFilePlacements(fromWidgetFileRef(widget.syncGroupId))
  const hint = syncedCopyHint(widget, placements ?? [])
  return (
    hint && (
      <span className={styles.copies} role="img" aria-label={hint.title} data-tip={hint.title}>
        <SymbolIcon name="link" size={14} />
      </span>
    )
  )
}

/** Of a widget, column or section: it stands in the header as the name does. */
export const NameField = (props: NameFieldProps) => <AnyNameField {...props} className={styles.name} />

export function FrameControls({ id, keepRoom = false }: { id: string; keepRoom?: boolean }) {
  const awake = useIsAwake(id)
  const isTile = usePlace(id)?.as === 'tile'
  const Other = isTile && arrangement()?.Controls
  if (Other) return awake && <Other id={id} />
  return (awake || keepRoom) && <OwnControls id={id} awake={awake} keepRoom={keepRoom} />
}

function OwnControls({ id, awake, keepRoom }: { id: string; awake: boolean; keepRoom: boolean }) {
  const widget = useWidget(id)
  const place = usePlace(id)
  if (!widget) return null
  const actions = actionsOf(widget, place)
  if (awake) return <AwakeControls widget={widget} {...actions} isOver={!keepRoom} />
  return <span className={styles.room} data-asleep style={{ width: widthOfButtons(actions.visible.length + 1) }} />
}

function actionsOf(widget: Widget, place: Place | undefined) {
  const present: HeaderAction[] = [
    ...(aiOfWidget(widget) || assistant() ? (['ai'] as const) : []),
    'rename',
    ...(widget.pinned ? [] : (['link'] as const)),
    ...(place?.sectionId ? [] : (['pin', 'shrink', 'grow'] as const)),
    'expand',
    'remove',
  ]
  return splitHeaderActions(present, Math.min(MOST, (place?.width ?? widget.width) - NAME))
}

interface AwakeProps extends ReturnType<typeof actionsOf> {
  widget: Widget
  /** They lie over the end of a long name, which would otherwise be cut anew whenever the pointer comes. */
  isOver: boolean
}

function AwakeControls({ widget, visible, overflow, isOver }: AwakeProps) {
  const { id } = widget
  const more = useRef<HTMLButtonElement>(null)
  const [pinning, setPinning] = useState(false)
  const ai = aiOfWidget(widget)
  const { setFocused } = useWidgetStore.getState()

  const items: Record<HeaderAction, Omit<OverflowItem, 'id'>> = {
    ai: {
      label: ai?.label ?? 'Ask the assistant',
      title: ai ? `${ai.label} — ${ai.purpose}` : undefined,
      icon: 'auto_awesome',
      testId: 'widget-ai',
      onSelect: () => openWidgetAi(widget),
    },
    rename: { label: 'Rename work widget', icon: 'edit', onSelect: () => setRenaming(id) },
    link: {
      label: 'Link to another work widget',
      title: 'Click, then click another work widget to connect them',
      icon: 'add_link',
      onSelect: () => startConnecting(id),
    },
    pin: {
      label: widget.pinned ? 'Pin options' : 'Pin to screen',
      icon: 'push_pin',
      iconFilled: widget.pinned,
      onSelect: () => setPinning(true),
    },
    shrink: {
      label: 'Shrink work widget',
      title: 'Shrink by a third',
      icon: 'remove',
      testId: `widget-shrink-${id}`,
      onSelect: () => void shrinkWidget(id),
    },
    grow: {
      label: 'Grow work widget',
      title: 'Grow by half',
      icon: 'add',
      testId: `widget-grow-${id}`,
      onSelect: () => void growWidget(id),
    },
    expand: { label: 'Full view', title: 'Full view — hide everything else', icon: 'open_in_full', onSelect: () => setFocused(id) },
    remove: { label: 'Remove work widget', icon: 'close', testId: 'widget-remove', onSelect: () => void removeWidget(id) },
  }
  return (
    <span className={join(styles.controls, isOver && styles.over)} data-no-drag>
      {visible.map((action) => {
        const { label, icon, iconFilled, testId, onSelect } = items[action]
        return (
          <IconButton
            key={action}
            small
            iconSize={14}
            icon={icon}
            filled={iconFilled}
            label={label}
            data-testid={testId}
            onClick={onSelect}
          />
        )
      })}
      {overflow.length > 0 && (
        <WidgetOverflowMenu widgetId={id} trigger={more} items={overflow.map((action) => ({ id: action, ...items[action] }))} />
      )}
      {pinning && <PinZonePopover widget={widget} anchor={more} onClose={() => setPinning(false)} />}
    </span>
  )
}
