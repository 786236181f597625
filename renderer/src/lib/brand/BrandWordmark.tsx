// The wordmark as headers show it.
import { BrandLogo } from './BrandLogo.tsx'

const letters = { auto: undefined, navy: '#061C46', white: '#FFFFFF' }

export interface BrandWordmarkProps {
  height?: number
  className?: string
  variant?: keyof typeof letters
}

export const BrandWordmark = ({ height, className, variant = 'auto' }: BrandWordmarkProps) => (
  <BrandLogo wordmark height={height} className={className} letterColor={letters[variant]} motion="once+hover" />
)
