// Pictures that were still on their way appear as soon as they are here.
import { api } from '../api/index.ts'
import { showArrivedFile } from './pageAddress.ts'

export const followArrivedFiles = (): (() => void) => api.files.onArrived(showArrivedFile)
