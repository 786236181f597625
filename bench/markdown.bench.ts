// Markdown on its way into documents and out of them, without an editor.
import { nodesToMarkdown } from '../shared/interchange/markdown/write.ts'
import { markdownToNodes } from '../shared/markdown/markdownToPage.ts'
import type { Row } from './row.ts'

export const title = 'Markdown'

/** Every kind of block that people write. */
export const SAMPLE = `# Firing

Some *words* in a paragraph with **bold ones**, a [link](https://example.org/a_b) and \`code\`, that goes on
over two lines and ends, as https://example.org/page says.

- one
- two with _emphasis_
  - inner item

- [ ] open task

1. first
2. second

| Name | Cost |
|---|---:|
| Ann | 12 |

> quoted words

\`\`\`js
const a = 1
\`\`\`

`
export const MEGABYTE = 1_000_000
export const megabyteOf = (part: string): string => part.repeat(Math.ceil(MEGABYTE / part.length))

export async function run(): Promise<Row[]> {
  const text = megabyteOf(SAMPLE)
  const start = performance.now()
  const nodes = markdownToNodes(text)
  const read = performance.now()
  nodesToMarkdown(nodes)
  const written = performance.now()
  return [
    { name: '1 MB of Markdown read', value: read - start, unit: 'ms', target: 600 },
    { name: 'The same written again', value: written - read, unit: 'ms', target: 600 },
  ]
}
