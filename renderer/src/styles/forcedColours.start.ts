export { outlineShadows } from './forcedColours.ts'
