// How a desk is arranged for one user and one class of device.
import type { DeskLayout } from '../../shared/records/desk.ts'
import { call, object, type Page, string } from '../family.ts'

export const deskLayout = {
  load: call<(userId: string, deskId: string, deviceClass: string) => DeskLayout | null>([string, string, string]),
  save: call<(layout: DeskLayout) => void>([object]),
  saveWorkcentre: call<(userId: string, deskId: string, deviceClass: string, workcentre: object) => void>([string, string, string, object]),
}

declare module '../api.ts' {
  interface Api {
    readonly deskLayout: Page<typeof deskLayout>
  }
}
