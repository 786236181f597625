// While set, nothing of the personal scope leaves this device or comes to it. Organisations and shared desks go on.
import { readStored, writeStored } from '../storeKit/stored.ts'

const key = 'zv.sync.keepLocal'
export const isKeptLocal = () => readStored(key) === true
export const keepLocal = (on: boolean) => writeStored(key, on)
