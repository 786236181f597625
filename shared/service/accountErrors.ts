// What the codes mean that the service gives where an account is closed, exported or restored. Both sides say the same sentences.

const MESSAGES = {
  network: 'Could not reach OmbrixDesk. Check your connection and try again. Nothing was changed.',
  rate_limited: 'Too many attempts. Wait 15 minutes, then try again.',
  confirm_required: 'Type CLOSE to confirm.',
  reauth_required: 'Confirm it is you: enter your password, or ask for a code by email.',
  bad_password: 'That password is not right.',
  totp_required: 'Enter the code from your authenticator app, or a recovery code.',
  bad_totp: 'That authenticator code is not right, or has expired.',
  bad_email_code: 'That code is not right, or has expired. Ask for a new one.',
  password_account: 'Your account has a password. Confirm with your password instead.',
  email_failed: 'We could not send the code just now. Try again in a minute.',
  sole_owner:
    'You are the only owner of an organisation other people are still in. Make another member an owner (or remove the other members) first, then close your account.',
  invalid_credentials: 'That email and password, or code, do not match a closed account.',
  invalid_email: 'Enter the email address of the closed account.',
  email_in_use:
    'An open account already uses this email address, so the closed one cannot be restored here. Email <support> and we will sort it out with you.',
  not_found: 'There is no closed account to restore for this address.',
  export_too_large: 'Your data is too large for one download. Email <support> and we will send it to you in parts.',
  export_failed: 'Your data could not be packed just now. Try again in a minute.',
} as const
export type AccountErrorCode = keyof typeof MESSAGES

/** The support address is a setting of whoever builds the application or runs the service. */
export function accountErrorSentence(code: string, support = 'the people who run your account service'): string | null {
  return Object.hasOwn(MESSAGES, code) ? MESSAGES[code as AccountErrorCode].replace('<support>', support) : null
}
