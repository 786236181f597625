// Where the browser shows no live sites: the site's own player when it has one, else the way to the site. Other sites let no page of
// this kind frame them.
import { officialEmbedFor } from '../../../../shared/webAddress/embeds.ts'
import { EMBED_REFERRER_POLICY, EMBED_SANDBOX } from '../../../../shared/webAddress/siteShows.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import styles from './embed.module.css'

export function EmbeddedSite({ address }: { address: string }) {
  const host = URL.parse(address)?.hostname.replace(/^www\./, '') ?? address
  const embed = officialEmbedFor(address)
  const open = () => void api.files.openExternal(address)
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
        <span title={address}>{host}</span>
        <small>Live · {embed.provider}</small>
        <Button small tone="plain" onClick={open}>
          Open ↗
        </Button>
      </p>
      <iframe
        title={`${embed.provider}: ${host}`}
        sandbox={EMBED_SANDBOX}
        referrerPolicy={EMBED_REFERRER_POLICY}
        allow="autoplay; encrypted-media; fullscreen; picture-in-picture"
        ref={(frame) => {
          if (!frame || frame.src) return
          // Without it the page's own isolation keeps the player out.
          Object.assign(frame, { credentialless: true })
          frame.src = embed.embedUrl
        }}
      />
    </div>
  )
}
