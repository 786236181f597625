// Shows in the open windows what an outside program has written. A burst of writes is told once.
import { apiAccess } from '../../../bridge/families/apiAccess.ts'
import type { WrittenKind } from '../../../shared/localApi/access.ts'
import { gather, tellWidgetsChanged, tellWindows } from '../../calls/events.ts'

const BURST_MS = 40

const tellKinds = gather(BURST_MS, (kinds) => tellWindows(apiAccess.onWritten, kinds as WrittenKind[]))
export const tellWritten = (...kinds: WrittenKind[]): void => tellKinds(kinds)

/** Desks that are new or renamed too: the window then reads its list of desks anew. */
export const tellDesks = (...deskIds: (string | null | undefined)[]): void => tellWidgetsChanged(deskIds.filter((id) => id != null))
