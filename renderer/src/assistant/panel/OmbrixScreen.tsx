// The assistant on a screen of its own, with all conversations beside the one that is open.
import { AssistantChatPanel } from './AssistantChatPanel.tsx'
import { AssistantHeader } from './AssistantHeader.tsx'
import styles from './panel.module.css'

export default function OmbrixScreen() {
  return (
    <div className={styles.screen}>
      <AssistantHeader chrome={false} />
      <AssistantChatPanel rail />
    </div>
  )
}
