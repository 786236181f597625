// While the user works elsewhere in the window, the meeting goes on in a card beside the work.
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { WaitingCard } from '../../lib/kit/WaitingCard.tsx'
import { CallButton } from '../../lib/peers/CallButton.tsx'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { ConsentQuestion, RecordingLine } from './MeetingRoomView.tsx'
import styles from './room.module.css'
import { useMeetingRoomStore } from './roomStore.ts'
import { useSpeaking } from './speaking.ts'
import { MemberTile, OthersSound } from './tiles.tsx'

export default function RoomCard() {
  const { title, participants, muted, cameraOff, localStream, toggleMute, toggleCamera, leave } = useMeetingRoomStore()
  const speaking = useSpeaking()
  const members = [...participants.values()]
  const shown = members.find(({ accountId }) => speaking.includes(accountId)) ?? members[0]
  const back = () => useViewStore.getState().goMeetings()
  return (
    <WaitingCard label="Meeting" testId="room-card">
      <div className={styles.card}>
        <header>
          <strong>{title}</strong>
          <IconButton small icon="open_in_full" label="Back to the meeting" onClick={back} />
        </header>
        {shown ? (
          <div className={styles.face}>
            <MemberTile member={shown} speaks={false} />
          </div>
        ) : (
          <p>Nobody else is here yet.</p>
        )}
        <OthersSound except={shown?.accountId} />
        <RecordingLine />
        <ConsentQuestion />
        <footer>
          <CallButton
            icon={muted ? 'mic_off' : 'mic'}
            label={muted ? 'Unmute' : 'Mute'}
            off={muted}
            disabled={!localStream?.getAudioTracks().length}
            onClick={toggleMute}
          />
          <CallButton
            icon={cameraOff ? 'videocam_off' : 'videocam'}
            label={cameraOff ? 'Turn camera on' : 'Turn camera off'}
            off={cameraOff}
            onClick={() => void toggleCamera()}
          />
          <CallButton icon="call" label="Leave" ends onClick={leave} />
        </footer>
      </div>
    </WaitingCard>
  )
}
