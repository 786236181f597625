import { supportAddress } from '../../lib/cloud/account.ts'
import { cloudEndpoints } from '../../lib/cloud/endpoints.ts'
import { useCapabilitiesStore } from '../../lib/stores/capabilities.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group, Note } from '../panel/pieces.tsx'
import styles from './Privacy.module.css'

const LEAVING = [
  'AI requests that you send with your own key: the question and what it is about, to Anthropic or OpenAI; recordings and pictures that you have transcribed or made go to OpenAI.',
  'With background AI tasks on: the texts of your documents and notes, to Anthropic or OpenAI, so that they are described and found by their meaning.',
  'Web searches that you or the assistant make, to the search service; searches for GIFs and photos, to their services.',
  'Addresses of pages you open in a browser widget or connected app, to those sites.',
  'Pictures of websites beside their links, asked from the sites themselves.',
  'Mail and calendars of the accounts that you connect, to and from their servers.',
  'The part of a map that you look at and the places you search for, to the map service.',
  'Pictures whose background you have removed online, to remove.bg.',
  'Webhooks that you set up, to the addresses you gave them.',
  'The question whether there is a newer version, and downloads of AI and speech models that you want on this computer, to their servers.',
  'With an account: what you sync and share, to the account service, and the reports that you turned on above.',
]
const privacyGuide: string | undefined = import.meta.env.VITE_PRIVACY_URL
const support = supportAddress ?? 'the people who run your account service'
const write = supportAddress ? `email ${supportAddress}` : `ask ${support}`

function WhatLeaves() {
  const { account_export: canExport, account_archive: canClose } = useCapabilitiesStore()
  const copy = canExport ? 'download all of it as one file in Account > Your data, at any time.' : `for a copy of all of it, ${write}.`
  const closing = canClose
    ? ` Closing your account archives it: nothing uses it, you can restore it for 12 months, then it is erased. Ask ${support} to erase it sooner. Usage data and crash reports leave use after their time (30 days for crashes, 13 months for usage) and are archived, unread, then erased 12 months later; turning a switch off deletes them at once.`
    : ` To close your account, ${write}.`
  return (
    <Group
      title="What leaves this computer"
      text="Your work is saved on this computer first. The app has no third-party analytics or advertising trackers. What does leave this computer:"
    >
      <ul className={styles.list}>
        {LEAVING.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
      {cloudEndpoints.httpUrl && (
        <Note>
          Your data on our server: {copy}
          {closing}
        </Note>
      )}
      {privacyGuide && (
        <a href={privacyGuide} target="_blank" rel="noopener">
          The full list, with how to turn each one off
        </a>
      )}
    </Group>
  )
}

export const block: SettingsBlock = { section: 'advanced', order: 90, component: WhatLeaves }
