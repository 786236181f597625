import type { workItems } from '../../bridge/families/workItems.ts'
import { isObject } from '../../shared/records/common.ts'
import { packItems } from '../../shared/workItems/packedItems.ts'
import { listPeopleDirectory } from '../db/session.ts'
import { classifyCapture } from '../workItems/capture/classify.ts'
import { extractPeople } from '../workItems/capture/people.ts'
import { proposeCleanup } from '../workItems/cleanup.ts'
import { selectItemsForPlan } from '../workItems/planSelect.ts'
import { attentionBadgeCounts, getWorkItem, kindOfNode, listGivenOnDesk, listWorkItems } from '../workItems/reads.ts'
import { applyWorkItemSyncEvent } from '../workItems/remote.ts'
import {
  clearWorkItemDetached,
  createWorkItem,
  markWorkItemRead,
  reclassifyWorkItem,
  setWorkItemState,
  snoozeWorkItem,
  updateWorkItemFields,
} from '../workItems/store.ts'
import type { Handlers } from './handlers.ts'
import { asText } from './readArguments.ts'

export const handlers: Handlers<typeof workItems> = {
  list: () => packItems(listWorkItems()),
  get: getWorkItem,
  givenOnDesk: listGivenOnDesk,
  create: createWorkItem,
  updateFields: updateWorkItemFields,
  setState: setWorkItemState,
  reclassify: (id, intentClass) => reclassifyWorkItem(id, intentClass),
  snooze: snoozeWorkItem,
  markRead: markWorkItemRead,
  clearDetached: clearWorkItemDetached,
  badgeCounts: () => attentionBadgeCounts(),
  classify: (text) => classifyCapture(text),
  scanPeople: (text) => extractPeople(text, listPeopleDirectory()),
  planSelect: (intent, candidates) =>
    selectItemsForPlan(
      intent,
      (Array.isArray(candidates) ? candidates : [])
        .filter(isObject)
        .map(({ id, title, context }) => ({ id: asText(id), title: asText(title), context: asText(context) })),
    ),
  proposeCleanup: (text, notes) => proposeCleanup(text, notes),
  kindOf: kindOfNode,
  applySyncEvent: applyWorkItemSyncEvent,
}
