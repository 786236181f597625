export { reportWhileSignedIn } from './reporter.ts'
