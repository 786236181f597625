// Processes that the core starts, and what every process of the application uses.
import { type ChildProcess, fork } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import type { ProcessUse, Remove, Workers } from './contract.ts'
import type { Pipe } from './pipe.ts'

/** A process that reads what somebody made ends at this size, before the computer suffers. Pictures and models lie beside it. */
export const MOST_SCRIPT_MEGABYTES = 2048

type Gone = (gone: { kind: string; name: string | null; reason: string; exitCode: number | null }) => void

export interface WorkerKeeper extends Workers {
  stopAll(): void
}

export function keepWorkers(tellGone: Gone = () => {}, browsers: () => readonly Pipe[] = () => []): WorkerKeeper {
  const running = new Map<ChildProcess, string>()
  const before = new Map<number, { at: number; cpu: number }>()

  return {
    start(script, name) {
      // The structured form keeps typed arrays and dates.
      const child = fork(script, [], {
        serialization: 'advanced',
        stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
        execArgv: [...process.execArgv, `--max-old-space-size=${MOST_SCRIPT_MEGABYTES}`],
      })
      running.set(child, name)
      let stopped = false
      const add = <T>(set: Set<T>, run: T): Remove => {
        set.add(run)
        return () => set.delete(run)
      }
      const messages = new Set<(message: unknown) => void>()
      const outputs = new Set<(text: string, error: boolean) => void>()
      const exits = new Set<(code: number | null, signal: string | null) => void>()
      const say = (error: boolean) => (text: string) => {
        for (const run of [...outputs]) run(text, error)
      }
      child.on('message', (message) => {
        for (const run of [...messages]) run(message)
      })
      child.stdout?.setEncoding('utf8').on('data', say(false))
      child.stderr?.setEncoding('utf8').on('data', say(true))
      child.on('error', (error) => say(true)(`${error.message}\n`))
      child.on('close', (code, signal) => {
        running.delete(child)
        if (!stopped && code !== 0) tellGone({ kind: 'worker', name, reason: signal ? 'killed' : 'crashed', exitCode: code })
        for (const run of [...exits]) run(code, signal)
      })
      return {
        post: (message) => {
          if (child.connected) child.send(message as never, () => {})
        },
        onMessage: (run) => add(messages, run),
        onOutput: (run) => add(outputs, run),
        onExit: (run) => add(exits, run),
        stop: () => {
          stopped = true
          child.kill()
          const stubborn = setTimeout(() => child.kill('SIGKILL'), 2000).unref()
          child.on('exit', () => clearTimeout(stubborn))
        },
      }
    },

    async usage() {
      const now = Date.now()
      const share = (pid: number, cpu: number) => {
        const last = before.get(pid)
        before.set(pid, { at: now, cpu })
        return last && now > last.at ? Math.max(0, Math.round(((cpu - last.cpu) / (now - last.at)) * 1000) / 10) : 0
      }
      const { user, system } = process.cpuUsage()
      const list: ProcessUse[] = [
        {
          pid: process.pid,
          type: 'Core',
          name: 'OmbrixDesk',
          cpuPercent: share(process.pid, (user + system) / 1000),
          memoryKB: Math.round(process.memoryUsage.rss() / 1024),
        },
      ]
      for (const [child, name] of running) {
        const pid = child.pid ?? 0
        list.push({ pid, type: 'Worker', name, cpuPercent: share(pid, await cpuTime(pid)), memoryKB: await memory(pid) })
      }
      for (const pipe of browsers()) {
        const { processInfo } = await pipe.send('SystemInfo.getProcessInfo').catch(() => ({ processInfo: [] }))
        for (const { id, type, cpuTime } of processInfo) {
          list.push({ pid: id, type, name: type, cpuPercent: share(id, cpuTime * 1000), memoryKB: await memory(id) })
        }
      }
      for (const pid of before.keys()) if (!list.some((one) => one.pid === pid)) before.delete(pid)
      return list
    },

    stopAll: () => {
      for (const child of running.keys()) child.kill()
    },
  }
}

/** Only Linux tells without a program of its own; elsewhere the figure stays 0. */
async function memory(pid: number): Promise<number> {
  const text = await readFile(`/proc/${pid}/status`, 'utf8').catch(() => '')
  return Number(/^VmRSS:\s+(\d+)/m.exec(text)?.[1] ?? 0)
}

async function cpuTime(pid: number): Promise<number> {
  const text = await readFile(`/proc/${pid}/stat`, 'utf8').catch(() => '')
  const fields = text.slice(text.lastIndexOf(')') + 2).split(' ')
  // Ticks of a hundredth of a second.
  return (Number(fields[11] ?? 0) + Number(fields[12] ?? 0)) * 10
}
