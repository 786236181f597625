import { IconButton } from '../../lib/kit/IconButton.tsx'

export function AgentButton({ open, onToggle, testId }: { open: boolean; onToggle(open: boolean): void; testId: string }) {
  return (
    <IconButton
      small
      icon="ombrix:ai"
      label="Let Ombrix do something on this page"
      on={open}
      data-testid={testId}
      onClick={() => onToggle(!open)}
    />
  )
}
