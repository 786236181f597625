// Loans and savings. Money paid out is negative, money received positive.

import type { Run } from '../engine/run.ts'
import { fail, failWith } from '../values.ts'
import { type Arguments, collectNumbers, define, type FunctionTable, number } from './define.ts'

/** How far so many periods multiply a sum, and an instalment of 1 paid in each. */
function growth(rate: number, periods: number, atStart: boolean): { factor: number; instalments: number } {
  const factor = (1 + rate) ** periods
  return { factor, instalments: rate ? ((factor - 1) / rate) * (atStart ? 1 + rate : 1) : periods }
}

function payment(rate: number, periods: number, present: number, future: number, atStart: boolean): number {
  const { factor, instalments } = growth(rate, periods, atStart)
  return instalments ? -(present * factor + future) / instalments : fail('#NUM!')
}

const futureValue = (rate: number, periods: number, instalment: number, present: number, atStart: boolean): number => {
  const { factor, instalments } = growth(rate, periods, atStart)
  return -(present * factor + instalment * instalments)
}

interface Loan {
  rate: number
  period: number
  instalment: number
  interest: number
}

function loanPeriod(args: Arguments, run: Run): Loan {
  const [rate, period, periods, present, future] = [0, 1, 2, 3, 4].map((at) => number(args, run, at)) as [
    number,
    number,
    number,
    number,
    number,
  ]
  const atStart = number(args, run, 5) !== 0
  if (period < 1 || period > periods) return fail('#NUM!')
  const instalment = payment(rate, periods, present, future, atStart)
  const owed = futureValue(rate, period - 1, instalment, present, atStart)
  const interest = atStart ? (period === 1 ? 0 : (owed - instalment) * rate) : owed * rate
  return { rate, period, instalment, interest }
}

/** Where a function of a rate is 0: steps along its slope, and halving when these run away. */
function solveRate(run: Run, valueAt: (rate: number) => number, guess: number): number {
  run.spend(200)
  let rate = guess
  for (let step = 0; step < 60; step++) {
    const value = valueAt(rate)
    const slope = (valueAt(rate + 1e-6) - valueAt(rate - 1e-6)) / 2e-6
    const next = rate - value / slope
    if (!Number.isFinite(next) || next <= -1) break
    if (Math.abs(next - rate) < 1e-12) return next
    rate = next
  }
  let [low, high] = [-0.9999, 1]
  while (valueAt(low) * valueAt(high) > 0 && high < 1e6) high *= 4
  if (!(valueAt(low) * valueAt(high) <= 0)) return failWith('No rate fits these amounts.')
  for (let step = 0; step < 200; step++) {
    const middle = (low + high) / 2
    if (valueAt(low) * valueAt(middle) <= 0) high = middle
    else low = middle
  }
  return (low + high) / 2
}

const presentValue = (rate: number, flows: readonly number[]) => flows.reduceRight((total, flow) => (total + flow) / (1 + rate), 0)

export const financeFunctions: FunctionTable = {
  PMT: define('rate, periods, present value, [future value], [at start]', 'The instalment of a loan.', (args, run) =>
    payment(number(args, run, 0), number(args, run, 1), number(args, run, 2), number(args, run, 3), number(args, run, 4) !== 0),
  ),
  IPMT: define(
    'rate, period, periods, present value, [future value], [at start]',
    'The interest in one instalment.',
    (args, run) => loanPeriod(args, run).interest,
  ),
  PPMT: define('rate, period, periods, present value, [future value], [at start]', 'What one instalment pays back.', (args, run) => {
    const { instalment, interest } = loanPeriod(args, run)
    return instalment - interest
  }),
  PV: define('rate, periods, instalment, [future value], [at start]', 'What future instalments are worth today.', (args, run) => {
    const [rate, periods, instalment] = [number(args, run, 0), number(args, run, 1), number(args, run, 2)]
    const { factor, instalments } = growth(rate, periods, number(args, run, 4) !== 0)
    return -(number(args, run, 3) + instalment * instalments) / factor
  }),
  FV: define('rate, periods, instalment, [present value], [at start]', 'What savings grow to.', (args, run) =>
    futureValue(number(args, run, 0), number(args, run, 1), number(args, run, 2), number(args, run, 3), number(args, run, 4) !== 0),
  ),
  NPER: define('rate, instalment, present value, [future value], [at start]', 'How many instalments a loan takes.', (args, run) => {
    const [rate, instalment, present, future] = [number(args, run, 0), number(args, run, 1), number(args, run, 2), number(args, run, 3)]
    if (!rate) return instalment ? -(present + future) / instalment : fail('#NUM!')
    const each = (instalment * (number(args, run, 4) ? 1 + rate : 1)) / rate
    return Math.log((each - future) / (each + present)) / Math.log(1 + rate)
  }),
  RATE: define('periods, instalment, present value, [future value], [at start], [guess]', 'The interest rate of a loan.', (args, run) => {
    const [periods, instalment, present, future] = [number(args, run, 0), number(args, run, 1), number(args, run, 2), number(args, run, 3)]
    const atStart = number(args, run, 4) !== 0
    return solveRate(run, (rate) => future - futureValue(rate, periods, instalment, present, atStart), number(args, run, 5, 0.1))
  }),
  NPV: define('rate, value1, [value2], …', 'What payments at the end of each period are worth today.', (args, run) =>
    presentValue(number(args, run, 0), collectNumbers(args.slice(1), run)),
  ),
  IRR: define('payments, [guess]', 'The rate at which payments are worth nothing today.', (args, run) => {
    const flows = collectNumbers(args.slice(0, 1), run)
    if (!flows.some((flow) => flow > 0) || !flows.some((flow) => flow < 0)) return fail('#NUM!')
    run.spend(flows.length * 100)
    return solveRate(run, (rate) => presentValue(rate, flows), number(args, run, 1, 0.1))
  }),
}
