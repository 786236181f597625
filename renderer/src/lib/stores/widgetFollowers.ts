// What follows every change of a widget, whoever made it: other devices, earlier states of the desk, its activity, a sound.
import type { Widget, WidgetPatch } from '../../../../shared/records/widget.ts'
import { scheduleDeskSnapshot } from '../deskGeometry/deskSnapshots.ts'
import { hasGeometry } from '../deskGeometry/deviceLayout.ts'
import { playAddBlip, playSectionCue } from '../sound/sounds.ts'
import { scheduleChangeNotice } from '../storeKit/changeNotice.ts'
import {
  emitGeom,
  emitMembership,
  emitWidgetCreate,
  emitWidgetDelete,
  emitWidgetFields,
  emitWidgetRestore,
  type WidgetFields,
} from '../storeKit/syncEmitter.ts'
import { recordTrail } from '../storeKit/trail.ts'
import { onWidgetChange, type WidgetChange, type WidgetChangeListener } from './widgetChanges.ts'

const REPLICATED = ['content', 'title', 'color', 'status', 'zIndex'] as const
const MOST_TRAILED_TEXT = 200

function replicatedOf(patch: WidgetPatch): WidgetFields {
  return Object.fromEntries(REPLICATED.filter((field) => patch[field] !== undefined).map((field) => [field, patch[field]]))
}

function replicateUpdate(widget: Widget, { patch = {}, before }: WidgetChange) {
  if (hasGeometry(patch)) emitGeom(widget)
  if ('parentSectionId' in patch) emitMembership(widget.id, before?.parentSectionId ?? null, widget.parentSectionId)
  const fields = replicatedOf(patch)
  if (Object.keys(fields).length) emitWidgetFields(widget.id, fields)
}

const replicate: WidgetChangeListener = (widget, change) => {
  if (change.type === 'created') emitWidgetCreate(widget)
  if (change.type === 'updated') replicateUpdate(widget, change)
  if (change.type === 'removed') emitWidgetDelete(widget.id)
  if (change.type === 'restored') emitWidgetRestore(widget.id)
}

/** A widget that only came to the front is no new state of the desk. */
const isOnlyRaised = ({ patch }: WidgetChange) => !!patch && Object.keys(patch).every((field) => field === 'zIndex')

const keepEarlierStates: WidgetChangeListener = ({ taskId }, change) => {
  if (change.type !== 'loaded' && !isOnlyRaised(change)) scheduleDeskSnapshot(taskId)
}

const noteActivity: WidgetChangeListener = ({ id: widgetId, taskId, kind, title, content }, { type, byHand }) => {
  if (type !== 'created' || !byHand) return
  recordTrail('widget_added', taskId, { widgetId, kind, title, content: (content || '').slice(0, MOST_TRAILED_TEXT) })
}

const ONE_SOUND_MS = 50
let heardAt = 0
/** Many that come at once are heard as one. */
const sound: WidgetChangeListener = ({ kind }, { type, byHand }) => {
  if (type !== 'created' || !byHand || performance.now() - heardAt < ONE_SOUND_MS) return
  heardAt = performance.now()
  if (kind === 'section') playSectionCue()
  else playAddBlip()
}

const giveNotice: WidgetChangeListener = (_widget, { type }) => {
  if (type !== 'loaded') scheduleChangeNotice()
}

/** Once, by the store of widgets. */
export function followWidgetChanges() {
  for (const follower of [replicate, keepEarlierStates, noteActivity, sound, giveNotice]) onWidgetChange(follower)
}
