import { api } from '../../lib/api/index.ts'
import { recordStore } from '../lib/recordStore.ts'

export const useReportsStore = recordStore('reports', 'reports', () => api.reports)
