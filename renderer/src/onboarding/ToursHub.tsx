// All tours, to be taken at any time, and two ways to begin with something that is already there.
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Dialog } from '../lib/kit/Dialog.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { TourMark } from './FeatureSpotlightPopup.tsx'
import styles from './onboarding.module.css'
import { useOnboardingStore } from './onboardingStore.ts'
import { buildShowcaseDesk } from './showcase.ts'
import { TOURS } from './tours.ts'
import { useWelcome } from './welcome.ts'

export default function ToursHub() {
  const { completed, start } = useOnboardingStore()
  const close = () => useOnboardingStore.setState({ isHubOpen: false })
  const line = (icon: string, title: string, text: string, run: () => unknown) => (
    <li>
      <button
        type="button"
        onClick={() => {
          close()
          void run()
        }}
      >
        <SymbolIcon name={icon} size={20} />
        <span className={styles.words}>
          <b>{title}</b>
          <span>{text}</span>
        </span>
        <SymbolIcon name="arrow_forward" size={16} />
      </button>
    </li>
  )
  return (
    <Dialog title="Tours & onboarding" width={440} onClose={close} corner={<IconButton icon="close" label="Close" onClick={close} />}>
      <p className={styles.quiet}>replay any time</p>
      <ul className={styles.tours}>
        {TOURS.map((tour) => (
          <li key={tour.id}>
            <button type="button" onClick={() => start(tour.id)}>
              <TourMark tour={tour} size={20} />
              <span className={styles.words}>
                <b>{tour.title}</b>
                <span>{tour.subtitle}</span>
              </span>
              <small>{(completed[tour.id] ?? 0) >= tour.version ? 'Done' : `${tour.estSeconds} seconds`}</small>
              <SymbolIcon name="play_arrow" size={16} />
            </button>
          </li>
        ))}
        {line('hub', 'See wires and agents at work', 'Makes a desk with ten small examples', buildShowcaseDesk)}
        {line('rocket_launch', 'Set up a workspace', 'A room with a ready desk, and your AI key', () =>
          useWelcome.setState({ isOpen: true }),
        )}
      </ul>
    </Dialog>
  )
}
