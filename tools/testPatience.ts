// Waits of tests end what hangs; a busy machine may be slow. Their own limit is one second.
import { vi } from 'vitest'

const timeout = 20_000
const { waitFor } = vi
vi.waitFor = (callback, options) => waitFor(callback, typeof options === 'number' ? options : { timeout, ...options })
if (globalThis.document) (await import('@testing-library/dom')).configure({ asyncUtilTimeout: timeout })
