// Where the window finds the account service. Without a configured address there is none, and everything stays on this device.
const firstWord = (text: string | undefined) => text?.trim().split(/\s/)[0] ?? ''

function readEndpoints() {
  const httpUrl = firstWord(import.meta.env.VITE_CLOUD_URL)
  const socket = httpUrl && `${httpUrl.replace(/^http/, 'ws').replace(/\/+$/, '')}/ws`
  return { useRemote: true, httpUrl, wsUrl: firstWord(import.meta.env.VITE_CLOUD_SOCKET_URL) || socket }
}

export type CloudEndpoints = ReturnType<typeof readEndpoints>
export const cloudEndpoints: Readonly<CloudEndpoints> = readEndpoints()
