import { api } from '../../lib/api/index.ts'
import { recordStore } from '../lib/recordStore.ts'

export const useFlowsStore = recordStore('flows', 'flows', () => api.flows)
