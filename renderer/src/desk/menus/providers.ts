// What single kinds of widget add to their menu, and which of the common rows they do without.
import type { Widget } from '../../../../shared/records/widget.ts'
import { toHttpUrl } from '../../../../shared/webAddress/toHttpUrl.ts'
import { normaliseSectionLayout, SECTION_LAYOUTS } from '../../lib/deskGeometry/sections.ts'
import { mayNotify, toggleSiteNotifications } from '../../lib/guests/siteNotifications.ts'
import { useTableStore } from '../../lib/stores/tables.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { freedChildren } from '../frame/sectionActions.ts'
import { type DeskAction, type MenuContext, widgetOf } from './actions.ts'
import { archiveWidgets, changeWidget } from './objectActions.ts'
import { spawnAndTell } from './spawnWidgets.ts'

export const SUPPRESSIBLE = [
  'attention',
  'rename',
  'share',
  'copy',
  'paste',
  'snippet',
  'duplicate',
  'ask-assist',
  'ai-assist',
  'create',
  'convert',
  'advanced',
  'organise',
  'pin',
  'recolor',
  'flag',
  'destructive',
] as const
export type Suppressed = (typeof SUPPRESSIBLE)[number]

interface Provided {
  actions: readonly DeskAction[]
  suppress: ReadonlySet<Suppressed>
}
type Provider = (widget: Widget, context: MenuContext) => { actions: readonly DeskAction[]; suppress?: readonly Suppressed[] }

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')
/** What a foreign page names becomes content only when it is a plain web address. */
const webAddressOf = (value: unknown) => (/^https?:/i.test(textOf(value)) ? (toHttpUrl(value)?.href ?? '') : '')

const table: Provider = ({ content }, { sub }) => {
  const tableId = textOf(sub?.payload.tableId) || content
  const rowId = textOf(sub?.payload.rowId)
  if (!rowId || !tableId) return { actions: [] }
  const { ensureRowsLoaded, change, deleteRow } = useTableStore.getState()
  const duplicate = async () => {
    const rows = await ensureRowsLoaded(tableId)
    const at = rows.findIndex((row) => row.id === rowId)
    const row = rows[at]
    if (row) await change(tableId, { create: [{ ...row.cells }], createBefore: rows[at + 1]?.id }, 'Duplicate row')
  }
  return {
    actions: [
      { id: 'table/duplicate-row', group: 'object', priority: 1, label: 'Duplicate row', icon: 'content_copy', onSelect: duplicate },
      {
        id: 'table/delete-row',
        group: 'destructive',
        priority: -10,
        label: 'Delete row',
        icon: 'delete',
        onSelect: () => deleteRow(rowId),
      },
    ],
  }
}

const section: Provider = (widget) => {
  const { id, title, taskId, x, y, width, height, color } = widget
  const { create } = useWidgetStore.getState()
  const current = normaliseSectionLayout(widget.layout)
  const duplicateEmpty = () => {
    const place = { x: x + 30, y: y + 30, width, height }
    return create({ taskId, kind: 'section', title: title.trim() ? `${title} (copy)` : 'Section', content: '', color, ...place })
  }
  const archive = async () => {
    const { widgets } = useWidgetStore.getState()
    const latest = widgetById(id)
    if (latest) await archiveWidgets([latest], freedChildren(latest, widgets))
  }
  return {
    actions: [
      {
        id: 'section/layout',
        group: 'object',
        label: 'Section layout',
        icon: 'dashboard_customize',
        children: SECTION_LAYOUTS.map((layout) => ({
          id: `section/layout/${layout.id}`,
          label: layout.label,
          icon: layout.icon,
          checked: layout.id === current,
          onSelect: () => changeWidget(id, { layout: layout.id }, 'Change section layout'),
        })),
      },
      {
        id: 'section/duplicate-empty',
        group: 'clipboard',
        priority: 30,
        fold: 1,
        label: 'Duplicate without its widgets',
        icon: 'control_point_duplicate',
        onSelect: duplicateEmpty,
      },
      { id: 'section/archive', group: 'destructive', label: 'Archive', icon: 'archive', danger: false, onSelect: archive },
    ],
    suppress: ['duplicate', 'create', 'convert', 'pin', 'recolor', 'flag', 'snippet', 'destructive'],
  }
}

const webview: Provider = ({ id, content }, { sub }) => {
  const { linkURL, srcURL, mediaType } = sub?.payload ?? {}
  const link = webAddressOf(linkURL)
  const source = webAddressOf(srcURL)
  const open = (kind: string, content: string) => () => spawnAndTell({ sourceWidgetId: id, kind, content })
  const actions: DeskAction[] = []
  const address = webAddressOf(content)
  if (address) {
    actions.push({
      id: 'webview/notifications',
      group: 'object',
      priority: 5,
      label: 'Notifications from this site',
      icon: 'notifications',
      checked: mayNotify(address),
      onSelect: () => toggleSiteNotifications(address),
    })
  }
  if (link) {
    actions.push(
      {
        id: 'webview/open-link',
        group: 'object',
        label: 'Open link as a new browser work widget',
        icon: 'open_in_new',
        onSelect: open('webview', link),
      },
      {
        id: 'webview/copy-link',
        group: 'clipboard',
        priority: 15,
        label: 'Copy link',
        icon: 'link',
        onSelect: () => navigator.clipboard.writeText(link).catch(() => {}),
      },
    )
  }
  if (source && mediaType === 'image') {
    const row = { label: 'Add image to this desk', icon: 'image', onSelect: open('image', source) }
    actions.push({ id: 'webview/save-image', group: 'object', priority: 1, ...row })
  }
  if (source && mediaType === 'video') {
    const row = { label: 'Add video to this desk', icon: 'movie', onSelect: open('video', source) }
    actions.push({ id: 'webview/save-video', group: 'object', priority: 1, ...row })
  }
  return { actions }
}

/** The colour of a card is chosen on the card. */
const card: Provider = () => ({ actions: [], suppress: ['recolor'] })

const providers: Readonly<Record<string, Provider>> = { table, section, webview, card }

export function providerRows(context: MenuContext): Provided {
  const widget = widgetOf(context)
  const { actions, suppress = [] } = (widget && Object.hasOwn(providers, widget.kind) && providers[widget.kind]?.(widget, context)) || {
    actions: [],
  }
  return { actions, suppress: new Set(suppress) }
}
