// The socket is open exactly while somebody is signed in.
import { useAccountStore } from '../stores/account.ts'
import { connectRealtime, disconnectRealtime } from './socket.ts'

export function connectWhileSignedIn(): () => void {
  let token: string | null = null
  const follow = () => {
    const { sessionToken } = useAccountStore.getState()
    if (sessionToken === token) return
    token = sessionToken
    if (token) connectRealtime(token)
    else disconnectRealtime()
  }
  follow()
  return useAccountStore.subscribe(follow)
}
