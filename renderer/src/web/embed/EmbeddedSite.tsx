// Where the browser shows no live sites: the site's own player when it has one or a widget that tells the same, else the way to the
// site. Other sites let no page of this kind frame them.
import { officialEmbedFor } from '../../../../shared/webAddress/embeds.ts'
import { equivalentEmbedFor } from '../../../../shared/webAddress/equivalents.ts'
import { EMBED_REFERRER_POLICY, EMBED_SANDBOX } from '../../../../shared/webAddress/siteShows.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { openAddress } from '../../lib/services/openAddress.ts'
import styles from './embed.module.css'

function embedFor(address: string, host: string) {
  const own = officialEmbedFor(address)
  if (own) return { url: own.embedUrl, label: own.provider, title: `${own.provider}: ${host}` }
  const same = equivalentEmbedFor(address)
  return same && { url: same.embedUrl, label: same.label, title: `${same.label}, standing in for ${host}` }
}

export function EmbeddedSite({ address }: { address: string }) {
  const url = URL.parse(address)
  const host = url?.hostname.replace(/^www\./, '') ?? address
  const embed = embedFor(address, host)
  const open = () => void openAddress(address)
  if (url?.origin === location.origin)
    return <p className={styles.link}>This work widget points back into this app, which cannot be shown inside itself.</p>
  if (!embed) {
    return (
      <div className={styles.link}>
        <SymbolIcon name="public" size={28} />
        <strong>{host}</strong>
        <Button small iconEnd="open_in_new" onClick={open}>
          Open {host}
        </Button>
      </div>
    )
  }
  return (
    <div className={styles.player}>
      <p>
        <SymbolIcon name="public" size={16} />
        <span data-tip={address}>{host}</span>
        <small>Live · {embed.label}</small>
        <Button small tone="plain" onClick={open}>
          Open ↗
        </Button>
      </p>
      <iframe
        title={embed.title}
        sandbox={EMBED_SANDBOX}
        referrerPolicy={EMBED_REFERRER_POLICY}
        allow="autoplay; encrypted-media; fullscreen; picture-in-picture"
        ref={(frame) => {
          if (!frame || frame.src) return
          // Without it the page's own isolation keeps the player out.
          Object.assign(frame, { credentialless: true })
          frame.src = embed.url
        }}
      />
    </div>
  )
}
