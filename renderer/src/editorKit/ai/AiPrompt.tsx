// Where the user says what AI should make. Enter begins a new line; together with Command or Control it asks.
import { TextArea } from '../../lib/kit/Field.tsx'

interface AiPromptProps {
  label: string
  placeholder: string
  value: string
  onChange: (text: string) => void
  onAsk: () => void
  rows?: number
}

export const AiPrompt = ({ label, placeholder, value, onChange, onAsk, rows = 2 }: AiPromptProps) => (
  <TextArea
    rows={rows}
    aria-label={label}
    data-first-words
    placeholder={placeholder}
    value={value}
    onChange={onChange}
    onKeyDown={(event) => {
      if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey) || event.nativeEvent.isComposing) return
      event.preventDefault()
      onAsk()
    }}
  />
)
