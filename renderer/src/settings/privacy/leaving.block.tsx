import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group } from '../panel/pieces.tsx'
import styles from './Privacy.module.css'

const LEAVING = [
  'AI requests that you send with your own key: the question and what it is about, to Anthropic or OpenAI.',
  'Addresses of pages you open in a browser widget or connected app, to those sites.',
  'Pictures of websites beside their links, asked from the sites themselves.',
  'The sharing, sync and reports that you turned on above.',
]

const WhatLeaves = () => (
  <Group
    title="What leaves this computer"
    text="Your work is saved on this computer first. The app has no third-party analytics or advertising trackers. What does leave this computer:"
  >
    <ul className={styles.list}>
      {LEAVING.map((line) => (
        <li key={line}>{line}</li>
      ))}
    </ul>
  </Group>
)

export const block: SettingsBlock = { section: 'advanced', order: 90, component: WhatLeaves }
