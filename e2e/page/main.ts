// A page with nothing but the platform's own scripts, for the tests of the window.

import { guestPanes } from '../../renderer/src/lib/guests/panes.ts'
import { connect } from '../../renderer/src/lib/link/connect.ts'
import { dragOfferedFiles, pathsOf } from '../../renderer/src/lib/link/files.ts'
import { onFlush } from '../../renderer/src/lib/link/flush.ts'
import { pageAddress } from '../../renderer/src/lib/link/pageAddress.ts'

const link = await connect()
Object.assign(globalThis, { link, guestPanes, pageAddress, onFlush, pathsOf, dragOfferedFiles })
