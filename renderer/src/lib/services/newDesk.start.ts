import { startNewDeskFlow } from './newDesk.ts'

export function answerNewDeskRequests() {
  addEventListener('zv:command-new-task', () => void startNewDeskFlow())
}
