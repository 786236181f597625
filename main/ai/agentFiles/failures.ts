import { cutText } from '../../../shared/cutText.ts'

export const NO_KEY = 'No Anthropic key set. Add one in Settings → AI · API keys.'
const MOST = 240
export const failedCall = (message: string): string => (message.length > MOST ? `${cutText(message, MOST)}…` : message)
