// The window of page tests. It stays until their process ends: what a component has begun may come to its end after the last test, and
// would fail a whole run if there were no window any more.
import { builtinEnvironments, type Environment } from 'vitest/runtime'

const happyDom = builtinEnvironments['happy-dom']

export default {
  ...happyDom,
  async setup(global, options) {
    await happyDom.setup(global, options)
    return { teardown() {} }
  },
} satisfies Environment
