import { followDeskHandoffs } from './deskHandoff.ts'
import { followLiteRooms } from './liteRoom.ts'

export const receiveDeskHandoffs = followDeskHandoffs
export const receiveLiteRooms = followLiteRooms
