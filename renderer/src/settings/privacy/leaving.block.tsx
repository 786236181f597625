import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group } from '../panel/pieces.tsx'
import styles from './Privacy.module.css'

const LEAVING = [
  'AI requests that you send with your own key, to Anthropic or OpenAI: the question, the conversation so far, what is open on the screen or desk, what your workspace and mail have about it, your open tasks and calendar, and pictures and files you attach.',
  'With web search on (the globe under the message box, or "research" when a desk is built): words of your question, to DuckDuckGo, and then the pages it finds, read from their sites.',
  'Agents and wires you have set up: what is wired into them, to the same AI service, each time they run.',
  'With “Background AI tasks” on: names for untitled items, search embeddings, and what is worth remembering from your chats, to the AI service.',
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
