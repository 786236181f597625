import { Button } from '../kit/Button.tsx'
import { Dialog } from '../kit/Dialog.tsx'
import { TextArea } from '../kit/Field.tsx'
import { useCopyManually } from './copyManually.ts'

const close = () => useCopyManually.setState({ shown: null })

export default function CopyManually() {
  const shown = useCopyManually((state) => state.shown)
  if (!shown) return null
  return (
    <Dialog title={shown.title} onClose={close} actions={<Button onClick={close}>Close</Button>}>
      <TextArea
        label="Copy this text"
        value={shown.text}
        onChange={() => {}}
        readOnly
        rows={4}
        onFocus={(event) => event.currentTarget.select()}
      />
    </Dialog>
  )
}
