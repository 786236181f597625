import { IconButton } from '../../lib/kit/IconButton.tsx'

interface Props {
  open: boolean
  onToggle(open: boolean): void
  testId: string
  /** Where the assistant's mark already stands for something else. */
  icon?: string
}

export function AgentButton({ open, onToggle, testId, icon = 'ombrix:ai' }: Props) {
  return (
    <IconButton
      small
      icon={icon}
      label="Let Ombrix do something on this page"
      on={open}
      data-testid={testId}
      onClick={() => onToggle(!open)}
    />
  )
}
