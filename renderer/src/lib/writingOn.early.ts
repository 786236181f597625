export { followPresses } from './writingOn.ts'
