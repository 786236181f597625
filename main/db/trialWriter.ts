// Started by a test as a process of its own, which ends it at any moment: writes one desk after the other and
// names each once the store has confirmed it.
import { writeSync } from 'node:fs'
import { createNode } from './nodes.ts'
import { setUserDataDir } from './userData.ts'

setUserDataDir(process.argv[2] ?? '')
for (;;) writeSync(1, `${createNode({ kind: 'task', title: 'A desk', description: 'x'.repeat(500) }).id}\n`)
