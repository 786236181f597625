import type { resume } from '../../bridge/families/resume.ts'
import { generateDeskResume } from '../ai/features/resume.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof resume> = {
  generate(taskId) {
    return generateDeskResume(String(taskId))
  },
}
