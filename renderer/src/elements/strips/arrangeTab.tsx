// The strip for where elements stand and how they are framed.
import { Fragment } from 'react'
import { boxOf, resizeElement } from '../../../../shared/slides/arrange.ts'
import type { Box, Shadow, SlideElement } from '../../../../shared/slides/types.ts'
import { BarDropdownMenu, BarGroup, type BarMenuItem, BarNumberInput, BarSelect, isOn, runCommand } from '../../editorKit/index.ts'
import { patchElement } from '../actions.ts'
import { NO_SELECTION, Sign, ToolButton, useElements, useElementTools } from './tools.tsx'

const FIELDS = [
  ['x', 'X'],
  ['y', 'Y'],
  ['w', 'Width'],
  ['h', 'Height'],
] as const
const ALIGN = ['al', 'acx', 'ar', null, 'at', 'amy', 'ab', null, 'ch', 'cv']
const SHADOW_OPTIONS = [
  { value: 'none', label: 'No shadow' },
  { value: 'sm', label: 'Small shadow' },
  { value: 'md', label: 'Medium shadow' },
  { value: 'lg', label: 'Large shadow' },
]

/** A picture whose sides are tied together keeps its shape, as it does under the hand. */
function boxWith(element: SlideElement, field: keyof Box, value: number): Box {
  const box = boxOf(element)
  const next = { ...box, [field]: value }
  if (element.type !== 'image' || !element.lockAspect || !box.w || !box.h || !value) return next
  if (field === 'w') next.h = Math.round((box.h * value) / box.w)
  if (field === 'h') next.w = Math.round((box.w * value) / box.h)
  return next
}

export function ArrangeTab() {
  const { host, name, command: find } = useElementTools()
  const element = useElements((one) => one.single)
  const count = useElements(({ selected }) => selected.size)
  const off = element ? {} : { disabled: true, disabledReason: count ? 'Position and size edit one element at a time.' : NO_SELECTION }
  const items = ALIGN.map((id): BarMenuItem | 'sep' => {
    const command = id && find(id)
    if (!command) return 'sep'
    const hint = isOn(command) ? undefined : command.reason?.()
    return {
      label: command.label,
      ...(command.icon && { icon: command.icon }),
      disabled: !isOn(command),
      ...(hint && { hint }),
      run: () => runCommand(command),
    }
  })
  return (
    <>
      <BarGroup label="Position and size">
        {FIELDS.map(([field, label]) => (
          <Fragment key={field}>
            <Sign text={label.charAt(0)} />
            <BarNumberInput
              label={label}
              width={44}
              value={element ? Math.round(boxOf(element)[field]) : undefined}
              {...(field === 'w' || field === 'h' ? { min: 0 } : {})}
              onChange={(value) =>
                element &&
                host.changeElement(element.id, (one) => resizeElement(one, boxWith(one, field, value)), {
                  run: `${field} ${element.id}`,
                })
              }
              testid={`${name}-${field}`}
              {...off}
            />
          </Fragment>
        ))}
      </BarGroup>
      <BarDropdownMenu
        icon="align_horizontal_left"
        label="Align"
        items={items}
        testid={`${name}-align`}
        {...(!count && { disabled: true, disabledReason: NO_SELECTION })}
      />
      {['dh', 'dv'].map((id) => (
        <ToolButton key={id} id={id} />
      ))}
      <hr />
      {['group', 'ungroup', 'front', 'forward', 'backward', 'back', 'dup', 'del'].map((id) => (
        <ToolButton key={id} id={id} />
      ))}
      {element && <hr />}
      <FrameGroup />
      <ToolButton id="save-snippet" />
    </>
  )
}

export function FrameGroup() {
  const { host, name } = useElementTools()
  const element = useElements(({ single }) => single)
  if (!element) return null
  const { id, cornerRadius = 0, shadow = 'none', opacity = 1, rotation = 0 } = element
  return (
    <>
      {element.type !== 'line' && (
        <BarGroup label="Frame">
          <Sign icon="rounded_corner" />
          <BarNumberInput
            label="Corner radius"
            suffix="px"
            width={36}
            value={cornerRadius}
            min={0}
            max={640}
            onChange={(value) => patchElement(host, id, { cornerRadius: value }, 'radius')}
          />
          <BarSelect
            label="Drop shadow"
            value={shadow}
            options={SHADOW_OPTIONS}
            onChange={(value) => patchElement(host, id, { shadow: value === 'none' ? undefined : (value as Shadow) })}
          />
        </BarGroup>
      )}
      <BarGroup label="Element">
        <Sign icon="contrast" />
        <BarNumberInput
          label="Opacity"
          suffix="%"
          width={40}
          value={Math.round(opacity * 100)}
          min={0}
          max={100}
          onChange={(value) => patchElement(host, id, { opacity: value / 100 }, 'opacity')}
          testid={`${name}-opacity`}
        />
        <Sign icon="rotate_right" />
        <BarNumberInput
          label="Rotation"
          suffix="°"
          width={36}
          value={Math.round(rotation)}
          min={-360}
          max={360}
          onChange={(value) => patchElement(host, id, { rotation: value }, 'rotation')}
          testid={`${name}-rotation`}
        />
      </BarGroup>
    </>
  )
}
