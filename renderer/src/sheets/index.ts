// What other editors use of sheets.
export { chartDataFromRange } from './charts/chartSpec.ts'
export { bodyOfFile, withRoom } from './editor/files.ts'
