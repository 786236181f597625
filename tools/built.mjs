// Before the first window test, which would else wait for the build in its own time while a second one builds beside it.
import { build } from './build.mjs'

export const setup = () => void build()
