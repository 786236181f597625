// Where the well-known providers keep their mail.

export interface MailPreset {
  label: string
  host: string
  port: number
  secure: boolean
  note: string
  /** For providers with several hosts. */
  recognises?: RegExp
}
const preset = (label: string, host: string, note: string, recognises?: RegExp): MailPreset => ({
  ...{ label, host, note, recognises },
  port: 993,
  secure: true,
})

export const MAIL_PRESETS: readonly MailPreset[] = [
  preset('Gmail', 'imap.gmail.com', 'Turn on 2-step verification in your Google account, then make an app password and paste it here.'),
  preset('iCloud', 'imap.mail.me.com', 'Make an app-specific password at account.apple.com, under Sign-in and security.'),
  preset(
    'Outlook',
    'outlook.office365.com',
    'Microsoft accepts a password here only where the account still allows it. Otherwise make an app password.',
  ),
  preset('Fastmail', 'imap.fastmail.com', 'Make an app password in the settings, under Privacy and security.'),
  preset('Yahoo', 'imap.mail.yahoo.com', 'Make an app password in your account’s security settings.'),
  preset('Zoho', 'imap.zoho.com', '', /(^|\.)zoho(cloud)?\./),
]

export const ZOHO_NOTE = 'Switch on IMAP access in the Zoho Mail settings. With two-factor sign-in, use an app-specific password.'
export const ZOHO_PLANS = [
  { value: 'imap', label: 'Personal' },
  { value: 'imappro', label: 'Organisation' },
] as const
export const ZOHO_REGIONS = [
  { value: 'zoho.com', label: 'United States' },
  { value: 'zoho.eu', label: 'Europe' },
  { value: 'zoho.in', label: 'India' },
  { value: 'zoho.com.au', label: 'Australia' },
  { value: 'zoho.jp', label: 'Japan' },
  { value: 'zohocloud.ca', label: 'Canada' },
] as const

export function readZohoHost(host: string): { plan: string; region: string } | null {
  const [, plan, region] = /^(imap|imappro)\.(zoho(?:cloud)?\..+)$/.exec(host.trim().toLowerCase()) ?? []
  return plan && region ? { plan, region } : null
}
