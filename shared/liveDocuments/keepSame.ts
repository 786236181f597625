// A body that was read anew, made of the old values wherever they say the same: whoever compares by identity finds only what is new.
import { isObject } from '../records/common.ts'

export function keepSame<Value>(before: unknown, value: Value): Value {
  return keep(before, value) as Value
}

function keep(before: unknown, value: unknown): unknown {
  if (Object.is(before, value)) return before
  if (Array.isArray(before) && Array.isArray(value)) {
    const kept = value.map((one, at) => keep(before[at], one))
    return before.length === kept.length && kept.every((one, at) => Object.is(one, before[at])) ? before : kept
  }
  if (!isObject(before) || !isObject(value) || Array.isArray(before) || Array.isArray(value)) return value
  const entries = Object.entries(value).map(([key, one]) => [key, keep(before[key], one)] as const)
  const isSame =
    entries.length === Object.keys(before).length && entries.every(([key, one]) => key in before && Object.is(one, before[key]))
  return isSame ? before : Object.fromEntries(entries)
}
