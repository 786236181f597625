import type { deskLayout } from '../../bridge/families/deskLayout.ts'
import { loadDeskLayout, saveDeskLayout, saveWorkcentre } from '../db/deskLayouts.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof deskLayout> = {
  load: loadDeskLayout,
  save: (layout) => saveDeskLayout(layout),
  saveWorkcentre: (userId, deskId, deviceClass, workcentre) => saveWorkcentre(userId, deskId, deviceClass, workcentre),
}
