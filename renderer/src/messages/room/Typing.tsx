// Who is writing just now.
import { useMessagingStore } from '../store/messagingStore.ts'
import styles from './room.module.css'

export function Typing({ conversationId }: { conversationId: string }) {
  const typing = useMessagingStore((state) => state.typingByConv[conversationId])
  const names = Object.values(typing ?? {}).map(({ name }) => name)
  const words = names.length > 2 ? 'Several people are typing' : `${names.join(' and ')} ${names.length === 1 ? 'is' : 'are'} typing`
  return (
    <p className={styles.typing} role="status">
      {names.length > 0 && (
        <>
          <i />
          <i />
          <i />
          {words}
        </>
      )}
    </p>
  )
}
