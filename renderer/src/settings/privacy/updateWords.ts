import { isObject } from '../../../../shared/records/common.ts'

/** One line beside "Check now"; empty while there is nothing to say. */
export function describeUpdateState(state: unknown): string {
  const { kind, version } = isObject(state) ? state : {}
  switch (kind) {
    case 'checking':
      return 'Checking…'
    case 'none':
      return 'You have the latest version.'
    case 'available':
    case 'ready':
      return typeof version === 'string' && version ? `Version ${version} is available.` : 'An update is available.'
    case 'downloading':
      return 'Downloading the update…'
    case 'error':
      return 'The check did not complete. Try again later.'
    default:
      return ''
  }
}
