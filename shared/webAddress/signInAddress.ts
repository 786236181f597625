// Whether an address looks like a place to sign in.
const HOSTS =
  /(^|\.)(accounts\.google\.com|login\.microsoftonline\.com|login\.live\.com|appleid\.apple\.com|auth0\.com|okta\.com|onelogin\.com|pingidentity\.com|duosecurity\.com|login\.yahoo\.com|amazoncognito\.com|workos\.com|clerk\.accounts\.dev|b2clogin\.com)$/
/** They sign their users in by themselves, on addresses that do not always say so. */
const SERVICES =
  /(^|\.)(github\.com|gitlab\.com|bitbucket\.org|slack\.com|atlassian\.(com|net)|notion\.so|facebook\.com|linkedin\.com|x\.com|twitter\.com|zoom\.us|dropbox\.com|box\.com|salesforce\.com|force\.com|hubspot\.com|xero\.com|stripe\.com|shopify\.com|myshopify\.com|discord\.com|figma\.com|canva\.com|amazon\.com|firebaseapp\.com)$/
const PATH =
  /\/(oauth2?|authorize|authenticate|sign[-_]?in|log[-_]?in|sessions?|sso|saml|openid|connect|device|consent|callback|verify|mfa|2fa|challenge)(\/|$)/i
const QUERY = /(^|&)(response_type|client_id|redirect_uri|code_challenge|scope|state|id_token_hint)=/i

export function isAuthUrl(address: string): boolean {
  if (!URL.canParse(address)) return false
  const { hostname, pathname, search } = new URL(address)
  return HOSTS.test(hostname) || SERVICES.test(hostname) || PATH.test(pathname) || QUERY.test(search.slice(1))
}
