// The socket is open, and the user is seen by the team, exactly while somebody is signed in.
import { useAccountStore } from '../stores/account.ts'
import { usePresenceStore } from '../stores/presence.ts'
import { connectRealtime, disconnectRealtime } from './socket.ts'

export function connectWhileSignedIn(): () => void {
  let token: string | null = null
  const follow = () => {
    const { sessionToken } = useAccountStore.getState()
    if (sessionToken === token) return
    token = sessionToken
    const { start, stop } = usePresenceStore.getState()
    if (!token) {
      stop()
      disconnectRealtime()
      return
    }
    connectRealtime(token)
    start()
  }
  follow()
  return useAccountStore.subscribe(follow)
}
