import { useOrgStore } from '../lib/stores/organisations.ts'
import type { Overlay } from '../lib/view/overlay.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { useMeetingLaunchStore } from './launch/launch.ts'
import { useMessageRecorder } from './message/recorderStore.ts'
import { useMeetingCaptureStore } from './recording.ts'
import { useMeetingRoomStore } from './room/roomStore.ts'
import { useWrapupStore } from './run/wrapup.ts'

const useRecordingBar = () => useMeetingCaptureStore(({ status }) => status === 'recording' || status === 'saving')
const useNewMessage = () => useMessageRecorder(({ status }) => status === 'choosing')
const useMessage = () => useMessageRecorder(({ status }) => status !== 'idle' && status !== 'choosing')
const useInvite = () => useMeetingRoomStore(({ incomingInvite }) => incomingInvite !== null)
const useLaunch = () => useMeetingLaunchStore(({ origin }) => origin !== null)
const useWrapup = () => useWrapupStore(({ status, isBeside }) => status !== 'idle' && !isBeside)
function useWrapupCard() {
  const organisation = useOrgStore(({ activeOrgId }) => activeOrgId)
  return useWrapupStore(({ status, isBeside, orgId }) => status !== 'idle' && isBeside && (orgId ?? organisation) === organisation)
}
function useRoomCard() {
  const isIn = useMeetingRoomStore(({ status, bodyDouble }) => status === 'in' && !bodyDouble)
  const isShown = useViewStore(({ view }) => view.kind === 'meetings')
  return isIn && !isShown
}

export const overlays: Overlay[] = [
  { name: 'meeting-recording', layer: 'floating-card', load: () => import('./RecordingBar.tsx'), useOpen: useRecordingBar },
  { name: 'meeting-room', layer: 'floating-card', load: () => import('./room/RoomCard.tsx'), useOpen: useRoomCard },
  { name: 'meeting-invite', layer: 'floating-card', load: () => import('./room/InviteCard.tsx'), useOpen: useInvite },
  { name: 'recorded-message', layer: 'dialog', load: () => import('./message/MessageDialog.tsx'), useOpen: useNewMessage },
  { name: 'message-recording', layer: 'floating-card', load: () => import('./message/MessageCard.tsx'), useOpen: useMessage },
  { name: 'meeting-launch', layer: 'dialog', load: () => import('./launch/LaunchDialog.tsx'), useOpen: useLaunch },
  { name: 'meeting-wrapup', layer: 'dialog', load: () => import('./run/WrapupPanel.tsx'), useOpen: useWrapup },
  { name: 'meeting-wrapup-card', layer: 'floating-card', load: () => import('./run/WrapupCard.tsx'), useOpen: useWrapupCard },
]
