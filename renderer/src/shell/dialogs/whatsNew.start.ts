// After an update the window says once what is new.
import { isObject } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { wasWhatsNewShown, whatsNew } from './changelog.ts'
import { useShellDialog } from './shellDialog.ts'

export async function showWhatsNew() {
  const launch = await api.app.getLaunchInfo()
  if (!isObject(launch) || launch.updated !== true || typeof launch.version !== 'string') return
  if (whatsNew[0]?.version === launch.version && !wasWhatsNewShown(launch.version)) useShellDialog.getState().show('whats-new')
}
