import { resolveWidgetInputs } from '../knowledge/content/widgetInputs.ts'
import { platform } from '../platform/contract.ts'
import {
  LOCAL_FILE_PARTITION,
  LOCAL_FILE_SESSION_REFUSED,
  refuseWeb,
  serveDevFile,
  serveStoredFile,
  serveWidgetDocument,
  setWidgetInputs,
} from './schemes.ts'

export function startSchemes(): void {
  const { addresses, guests, host } = platform()
  setWidgetInputs(resolveWidgetInputs)
  const localFiles = guests.session(LOCAL_FILE_PARTITION)
  addresses.serve('zv-file', 'windows', serveStoredFile)
  addresses.serve('zv-file', localFiles, serveStoredFile)
  for (const scheme of LOCAL_FILE_SESSION_REFUSED) addresses.serve(scheme, localFiles, refuseWeb)
  addresses.serve('zv-widget', 'windows', serveWidgetDocument)
  if (process.env.OMBRIX_PAGE) addresses.serve('zv-dev', 'windows', serveDevFile(host.resourcesFolder))
}
