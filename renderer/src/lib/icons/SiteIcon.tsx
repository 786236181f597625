// The icon of the site an address leads to, or a glyph until it is known.
import { useEffect, useState } from 'react'
import { api } from '../api/index.ts'
import { SymbolIcon } from './SymbolIcon.tsx'

/** Once a site, for as long as the window is open. */
const asked = new Map<string, Promise<string | null>>()
function ask(address: string): Promise<string | null> {
  const site = URL.canParse(address) ? new URL(address).origin : address
  const known = asked.get(site)
  if (known) return known
  const icon = api.siteIcon.get(address).catch(() => null)
  asked.set(site, icon)
  return icon
}

export function useSiteIcon(address: string | null | undefined): string | null {
  const [icon, setIcon] = useState<string | null>(null)
  useEffect(() => {
    let wanted = true
    setIcon(null)
    if (address) void ask(address).then((found) => wanted && setIcon(found))
    return () => {
      wanted = false
    }
  }, [address])
  return icon
}

interface Props {
  address: string | null | undefined
  size?: number
  glyph?: string
}
export function SiteIcon({ address, size = 18, glyph = 'language' }: Props) {
  const icon = useSiteIcon(address)
  if (!icon) return <SymbolIcon name={glyph} size={size} />
  return <img src={icon} width={size} height={size} alt="" draggable={false} />
}
