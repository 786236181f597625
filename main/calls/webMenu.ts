import type { webMenu } from '../../bridge/families/webMenu.ts'
import { setSurface } from '../menus/surfaces.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof webMenu> = { setSurface }
