// The page's calls to the core, as `api` here and on the window. main.tsx imports this module before any other.
import { type Api, makeApi } from '../../../../bridge/api.ts'
import { link, open } from './link.ts'

export { stoppable } from './link.ts'
export type { Api }
export const api: Api = makeApi(link)

declare global {
  interface Window {
    api: Api
  }
}
window.api = api
// The core waits for the page to introduce itself, whether or not anything is asked.
void open()
