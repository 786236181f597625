import type { liveDesk } from '../../bridge/families/liveDesk.ts'
import { isNamedForAll } from '../knowledge/content/index.ts'
import { announceLiveDesks } from '../sharing/announce.ts'
import {
  createLiveDesk,
  getLiveDesk,
  publishLiveBundle,
  publishProjection,
  recordCheck,
  setLivePaused,
  stopLiveDesk,
  uploadLiveAsset,
} from '../sharing/liveDesks.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof liveDesk> = {
  get: getLiveDesk,
  publishBundle: publishLiveBundle,
  async start(deskId, fromHandle) {
    const result = await createLiveDesk(deskId, fromHandle)
    announceLiveDesks()
    return result
  },
  publish: publishProjection,
  uploadAsset: uploadLiveAsset,
  keptOff: (deskId, ids) => (Array.isArray(ids) ? ids.map(String) : []).filter((id) => !isNamedForAll(deskId, id)),
  setPaused: setLivePaused,
  async stop(deskId) {
    const result = await stopLiveDesk(deskId)
    announceLiveDesks()
    return result
  },
  note: recordCheck,
}
