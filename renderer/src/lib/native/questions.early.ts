// The core may ask before the first paint is over.
export { listenForQuestions } from './asked.ts'
export { listenForMenuKeys } from './menuKeys.ts'
