// A note is carried off a shared desk and written in, while its owner writes in it on another computer.
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { createStandInPlatform } from '../platform/standIn.ts'
import { personalRoad, sharedRoad, syncPass, TestDevice, TestService } from './testDevices.ts'

let time = 1_700_000_000_000
const devices: TestDevice[] = []
beforeAll(async () => {
  for (const name of ['laptop', 'desktop']) devices.push(await TestDevice.open(name, () => time++))
  for (const { core } of devices) core.setPlatform(createStandInPlatform())
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterAll(() => {
  for (const device of devices) device.end()
  vi.restoreAllMocks()
})

test('the words of both computers are in it', () => {
  const [people, own] = [new TestService(true), new TestService()]
  const [laptop, desktop] = devices as [TestDevice, TestDevice]
  const sync = (device: TestDevice) => {
    for (const road of [sharedRoad(people), personalRoad(own)]) for (const _ of syncPass(device, road));
  }
  laptop.run((core) => {
    for (const id of ['desk', 'private']) core.createNode({ id, kind: 'task', title: id })
    core.createWidget({ id: 'note', taskId: 'desk', kind: 'note', content: 'Cake' })
  })
  for (const device of [laptop, desktop]) sync(device)
  laptop.run((core) => core.stampSharedDesk('desk'))
  for (const device of [laptop, desktop, laptop]) sync(device)

  desktop.run((core) => core.updateWidget('note', { content: 'Cake\nCandles' }))
  laptop.run((core) => core.updateWidget('note', { taskId: 'private' }))
  time += 60_000
  laptop.run((core) => core.updateWidget('note', { content: 'Cake for Tom' }))
  for (const device of [laptop, desktop, laptop, desktop, laptop]) sync(device)
  for (const { core } of devices) expect(core.getWidget('note')).toMatchObject({ taskId: 'private', content: 'Cake for Tom\nCandles' })
})
