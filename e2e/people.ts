// For tests in which people meet: a browser with made-up devices, and the way into an account.
import { chmodSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { findBrowser } from '../main/platform/browser.ts'

/** A stand-in for the browser, for OMBRIX_BROWSER; more flags than the devices may be given. */
export function browserWithDevices(folder: string, flags = ''): string {
  const browser = join(folder, 'browser')
  writeFileSync(browser, `#!/bin/sh\nexec "${findBrowser()}" "$@" --use-fake-device-for-media-stream=device-count=2 ${flags}\n`)
  chmodSync(browser, 0o755)
  return browser
}

/** What the test people of `service/test` have. */
export const PASSWORD = 'correct horse'

/** The form may be that for a new account, or know the address already. */
export async function sendLogIn(page: Page, email: string, password = PASSWORD): Promise<void> {
  // Or a first desk would be offered in front of what the test is about.
  await page.evaluate(`localStorage.setItem('zv:welcomed', 'true')`)
  const other = page.getByRole('button', { name: 'Log in', exact: true })
  await other.waitFor()
  if (await page.getByLabel('First name').count()) await other.click()
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password').fill(password)
  await page.getByLabel('Password').press('Enter')
}
export async function logIn(page: Page, email: string): Promise<void> {
  await sendLogIn(page, email)
  await page.getByTestId('footer-account').waitFor()
}
