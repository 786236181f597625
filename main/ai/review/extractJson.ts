// Takes the JSON text out of an answer that wraps it in a code fence or in prose.
export { extractJson, extractJson as extractModelJson } from '../../../shared/assistant/looseJson.ts'
