import { api } from '../../lib/api/index.ts'
import { recordStore } from '../lib/recordStore.ts'

export const useAppsStore = recordStore('apps', 'apps', () => api.apps)
