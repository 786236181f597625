// The rows that every widget's menu offers, whatever its kind.
import { MENU, shortcutOf } from '../../../../shared/commands.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { isWidgetFileRef } from '../../../../shared/widgetFiles.ts'
import { api } from '../../lib/api/index.ts'
import { SECTION_PALETTE } from '../../lib/deskGeometry/sections.ts'
import { assistant } from '../../lib/services/assistant.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { ALIGNMENTS } from '../canvas/arrange/alignRects.ts'
import { alignWidgets, distributeWidgets, groupInSection } from '../canvas/arrange/arrange.ts'
import { duplicateWidget } from '../frame/frameActions.ts'
import { ejectFromSection } from '../frame/frameMenu.ts'
import { PIN_ZONES } from '../frame/pinZones.ts'
import { type DeskAction, type MenuContext, widgetOf, widgetsOf } from './actions.ts'
import { buildAiAssistMenu } from './aiAssist.ts'
import { copyText, copyWidgets } from './copyWidgets.ts'
import { addToFocus } from './focusItem.ts'
import { archiveWidgets, flagDecision, moveToTrash, pinWidget, removeSelection } from './objectActions.ts'
import type { Suppressed } from './providers.ts'
import { automateAndTell, spawnAndTell } from './spawnWidgets.ts'
import { textOfWidget } from './widgetText.ts'

const keys = (id: keyof typeof MENU) => shortcutOf(id, api.platform)
type Maybe = DeskAction | false | null | undefined | '' | 0
const present = (actions: readonly Maybe[]) => actions.filter((action): action is DeskAction => !!action)

/** Papers for the kinds that are paper, clear colours for the others. */
const PAPERS = [
  ['Yellow', '#fef08a'],
  ['Red', '#fecaca'],
  ['Blue', '#bfdbfe'],
  ['Green', '#bbf7d0'],
  ['Purple', '#e9d5ff'],
] as const
const CLEAR_NAMES = ['Indigo', 'Sky', 'Emerald', 'Amber', 'Pink', 'Violet', 'Teal', 'Red']
const coloursFor = (kind: string) =>
  kind === 'sticky' ? PAPERS : SECTION_PALETTE.map((colour, index) => [CLEAR_NAMES[index] ?? colour, colour] as const)

const CREATE = ['sticky', 'note', 'task-list', 'table', 'mindmap', 'page'] as const
/** Kinds whose content is plain text, so that another widget's text can start them. */
const TEXT_KINDS = ['sticky', 'note', 'markdown'] as const
const MOST_SEED = 2000

export function coreActions(context: MenuContext, suppress: ReadonlySet<Suppressed>): DeskAction[] {
  const widget = widgetOf(context)
  const common = [...attention(context, suppress), ...clipboard(context, suppress), ...assist(context, suppress)]
  return widget
    ? [...object(context, suppress), ...common, ...more(context, widget, suppress), ...destructive(context, widget, suppress)]
    : [...common, ...forMany(widgetsOf(context), suppress)]
}

function attention(context: MenuContext, suppress: ReadonlySet<Suppressed>): DeskAction[] {
  if (suppress.has('attention')) return []
  const count = widgetsOf(context).length
  const label = count > 1 ? `Add ${count} work widgets to Focus…` : MENU.addToFocus.label
  return [{ id: 'core/attention', group: 'object', priority: -1000, label, icon: 'notifications', onSelect: () => addToFocus(context) }]
}

function object({ frame, renameFirst }: MenuContext, suppress: ReadonlySet<Suppressed>): DeskAction[] {
  const rename = { label: MENU.rename.label, icon: 'edit', onSelect: frame.onRename }
  return present([
    frame.onRename &&
      !suppress.has('rename') && {
        id: 'core/rename',
        group: 'object',
        ...(renameFirst ? { priority: -2000, fold: -1 } : { priority: 40 }),
        ...rename,
      },
    frame.onOpenFile && {
      id: 'core/open-file',
      group: 'object',
      priority: 30,
      opens: true,
      label: 'Open file',
      icon: 'open_in_full',
      onSelect: frame.onOpenFile,
    },
    frame.onShare &&
      !suppress.has('share') && {
        id: 'core/share',
        group: 'object',
        priority: 50,
        label: MENU.share.label,
        icon: 'share',
        onSelect: frame.onShare,
      },
  ])
}

function clipboard(context: MenuContext, suppress: ReadonlySet<Suppressed>): DeskAction[] {
  const { frame, selection } = context
  const widget = widgetOf(context)
  const { onPaste, onInsertSnippet, onDuplicateIndependent, onDuplicateSynced } = frame
  const copy = () => (selection ? copyText(selection.text) : copyWidgets(widgetsOf(context)))
  const duplicate = onDuplicateIndependent ?? (() => widget && duplicateWidget(widget.id))
  const group = 'clipboard'
  return present([
    !suppress.has('copy') && {
      id: 'core/copy',
      group,
      priority: 10,
      label: 'Copy',
      icon: 'content_copy',
      shortcut: keys('copy'),
      onSelect: copy,
    },
    onPaste &&
      !suppress.has('paste') && {
        id: 'core/paste',
        group,
        priority: 20,
        label: 'Paste',
        icon: 'content_paste',
        shortcut: keys('paste'),
        onSelect: onPaste,
      },
    onInsertSnippet &&
      !suppress.has('snippet') && {
        id: 'core/insert-snippet',
        group,
        priority: 25,
        label: MENU.insertSnippet.label,
        icon: 'bookmarks',
        onSelect: onInsertSnippet,
      },
    widget &&
      !suppress.has('duplicate') && {
        id: 'core/duplicate',
        group,
        priority: 30,
        label: MENU.duplicate.label,
        icon: 'control_point_duplicate',
        shortcut: keys('duplicate'),
        onSelect: duplicate,
      },
    widget &&
      onDuplicateSynced &&
      !suppress.has('duplicate') && {
        id: 'core/duplicate-synced',
        group,
        priority: 31,
        label: MENU.duplicateKeepSynced.label,
        icon: 'link',
        onSelect: onDuplicateSynced,
      },
  ])
}

function assist(context: MenuContext, suppress: ReadonlySet<Suppressed>): DeskAction[] {
  const { frame, selection } = context
  const widget = widgetOf(context)
  const services = assistant()
  const ask = () => widget && services?.ask({ text: selection?.text ?? '', widgetId: widget.id, widgetKind: widget.kind })
  return present([
    frame.onSaveAsSnippet &&
      !suppress.has('snippet') && {
        id: 'core/save-snippet',
        group: 'ombrix',
        priority: 10,
        label: MENU.saveAsSnippet.label,
        icon: 'bookmark_add',
        onSelect: frame.onSaveAsSnippet,
      },
    widget &&
      services &&
      !suppress.has('ask-assist') && {
        id: 'core/ask-assist',
        group: 'ombrix',
        priority: 20,
        label: selection ? MENU.askAssistAboutThis.label : MENU.askAssist.label,
        icon: 'forum',
        onSelect: ask,
      },
    !suppress.has('ai-assist') && buildAiAssistMenu(context),
  ])
}

function more({ frame, selection }: MenuContext, widget: Widget, suppress: ReadonlySet<Suppressed>): DeskAction[] {
  const { id, kind, color, pinned, pinnedZone } = widget
  const text = (selection?.text ?? textOfWidget(widget)).slice(0, MOST_SEED)
  const into = (target: string) => () => spawnAndTell({ sourceWidgetId: id, kind: target, content: text })
  const isOrganised = !suppress.has('organise') && !isWidgetFileRef(id)
  const create = suppress.has('create')
    ? []
    : CREATE.map((target) => ({
        id: `core/create/${target}`,
        label: findWidgetKind(target)?.label ?? target,
        icon: findWidgetKind(target)?.icon,
        onSelect: () => spawnAndTell({ sourceWidgetId: id, kind: target }),
      }))
  const convert =
    suppress.has('convert') || !text.trim()
      ? []
      : TEXT_KINDS.filter((target) => target !== kind).map((target, index) => ({
          id: `core/convert/${target}`,
          label: `Copy into ${(findWidgetKind(target)?.label ?? target).toLowerCase()}`,
          icon: findWidgetKind(target)?.icon,
          separatorBefore: index === 0,
          onSelect: into(target),
        }))
  const recolour = (colour: string | null) => () => useWidgetStore.getState().update(id, { color: colour })
  const group = 'more'
  return present([
    { id: 'core/create', group, priority: 0, label: 'New beside this', icon: 'add', children: [...create, ...convert] },
    frame.onMakeTask &&
      !suppress.has('advanced') && {
        id: 'core/make-desk',
        group,
        priority: 10,
        label: MENU.makeThisADesk.label,
        icon: 'task_alt',
        onSelect: frame.onMakeTask,
      },
    widget.parentSectionId &&
      isOrganised && {
        id: 'core/eject',
        group,
        priority: 20,
        label: 'Move out of section',
        icon: 'logout',
        onSelect: frame.onEjectFromSection ?? (() => ejectFromSection(id)),
      },
    isOrganised &&
      !widget.parentSectionId &&
      !suppress.has('pin') && {
        id: 'core/pin',
        group,
        priority: 30,
        label: 'Pin to corner',
        icon: 'push_pin',
        children: present([
          ...PIN_ZONES.map((zone) => ({
            id: `core/pin/${zone.id}`,
            label: zone.label,
            icon: zone.icon,
            checked: pinned && pinnedZone === zone.id,
            onSelect: () => pinWidget(id, zone.id),
          })),
          pinned && { id: 'core/pin/off', label: 'Unpin', icon: 'close', separatorBefore: true, onSelect: () => pinWidget(id, null) },
        ]),
      },
    isOrganised &&
      !suppress.has('recolor') && {
        id: 'core/recolor',
        group,
        priority: 31,
        label: 'Recolor',
        icon: 'palette',
        children: [
          ...coloursFor(kind).map(([name, hex]) => ({
            id: `core/recolor/${hex}`,
            label: name,
            checked: color === hex,
            onSelect: recolour(hex),
          })),
          { id: 'core/recolor/clear', label: 'Clear color', icon: 'format_color_reset', separatorBefore: true, onSelect: recolour(null) },
        ],
      },
    isOrganised &&
      !suppress.has('flag') && {
        id: 'core/flag-decision',
        group,
        priority: 32,
        label: 'Flag as a decision',
        icon: 'gavel',
        onSelect: () => flagDecision(widget),
      },
    frame.onSaveAsFile &&
      !suppress.has('advanced') && {
        id: 'core/save-as-file',
        group,
        priority: 40,
        label: 'Save as file',
        icon: 'note_add',
        onSelect: frame.onSaveAsFile,
      },
    frame.onUnlinkSynced &&
      !suppress.has('advanced') && {
        id: 'core/unlink',
        group,
        priority: 41,
        label: 'Unlink from synced copies',
        icon: 'link_off',
        onSelect: frame.onUnlinkSynced,
      },
  ])
}

function destructive({ frame }: MenuContext, widget: Widget, suppress: ReadonlySet<Suppressed>): DeskAction[] {
  const { removal = 'full' } = frame
  if (suppress.has('destructive') || removal === 'none') return []
  const isFile = isWidgetFileRef(widget.id)
  const isKeptElsewhere = isWidgetFileRef(widget.syncGroupId)
  const group = 'destructive'
  const toTrash = { id: 'core/move-to-trash', group, priority: 2, label: MENU.moveToTrash.label, icon: 'delete' } as const
  const remove = (scope: 'desk' | 'delete') => () => useWidgetStore.getState().remove(widget.id, { scope })
  return present([
    removal === 'full' &&
      isKeptElsewhere &&
      !isFile && {
        id: 'core/remove-from-desk',
        group,
        priority: 0,
        label: 'Remove from this desk',
        icon: 'remove_circle_outline',
        danger: false,
        onSelect: remove('desk'),
      },
    !isFile && {
      id: 'core/archive',
      group,
      priority: 1,
      label: MENU.archive.label,
      icon: 'archive',
      danger: false,
      onSelect: () => archiveWidgets([widget]),
    },
    removal === 'full' && (isFile || isKeptElsewhere) && { ...toTrash, onSelect: () => moveToTrash(widget) },
    removal === 'full' &&
      !isFile &&
      !isKeptElsewhere && { id: 'core/delete', group, priority: 2, label: 'Delete', icon: 'delete', onSelect: remove('delete') },
  ])
}

function forMany(widgets: readonly Widget[], suppress: ReadonlySet<Suppressed>): DeskAction[] {
  const count = widgets.length
  const ids = widgets.map(({ id }) => id)
  const canGroup = widgets.some(({ kind }) => kind !== 'section')
  return present([
    {
      id: 'core/align',
      group: 'arrange',
      priority: 0,
      label: 'Align',
      icon: 'align_horizontal_left',
      children: ALIGNMENTS.map(({ id, label, icon }) => ({
        id: `core/align/${id}`,
        label,
        icon,
        separatorBefore: id === 'top',
        onSelect: () => alignWidgets(widgets, id),
      })),
    },
    count > 2 && {
      id: 'core/distribute',
      group: 'arrange',
      priority: 1,
      label: 'Distribute',
      icon: 'horizontal_distribute',
      children: [
        {
          id: 'core/distribute/horizontal',
          label: 'Horizontally',
          icon: 'horizontal_distribute',
          onSelect: () => distributeWidgets(widgets, 'horizontal'),
        },
        {
          id: 'core/distribute/vertical',
          label: 'Vertically',
          icon: 'vertical_distribute',
          onSelect: () => distributeWidgets(widgets, 'vertical'),
        },
      ],
    },
    canGroup && {
      id: 'core/group',
      group: 'arrange',
      priority: 2,
      label: 'Group in a section',
      icon: 'crop_free',
      onSelect: () => groupInSection(widgets),
    },
    {
      id: 'core/automate-many',
      group: 'more',
      label: `Automate ${count} with an agent`,
      icon: 'smart_toy',
      onSelect: () => automateAndTell(ids),
    },
    !suppress.has('destructive') && {
      id: 'core/remove-many',
      group: 'destructive',
      label: `Remove ${count} work widgets…`,
      icon: 'delete',
      onSelect: () => removeSelection(widgets),
    },
  ])
}
