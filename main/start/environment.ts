// Development settings from `.env` files: the application's folder first, then the one above it.
import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'

export function readEnvFiles(folder: string): void {
  if (process.env.ZV_TEST_USER_DATA) return
  for (const file of [join(folder, '.env'), join(dirname(folder), '.env')]) {
    // loadEnvFile keeps what is set already.
    if (existsSync(file)) process.loadEnvFile(file)
  }
}
