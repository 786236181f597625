// Fields with a list of options.
import { type KeyboardEvent, type ReactNode, useContext, useRef, useState } from 'react'
import type { SelectOption } from '../../../../shared/records/table.ts'
import { useUnmountFlush } from '../../lib/drafts.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { MenuRow } from '../../lib/kit/Menu.tsx'
import { ChoiceList, ChoiceSearch } from './ChoiceList.tsx'
import { type EditorProps, FieldOwnerContext } from './fieldProps.ts'
import styles from './fields.module.css'
import { newOption, OptionChip } from './options.tsx'

interface SelectButtonProps {
  label: string
  variant: 'cell' | 'widget'
  autoFocus?: boolean
  typed?: string
  onDone?: () => void
  options: readonly SelectOption[]
  shown: readonly SelectOption[]
  /** Takes a word that may be none of the options yet. */
  onName?: ((text: string) => void) | false | undefined
  /** A cell of several takes one after the other: only what closes the list leads on. */
  takesMore?: boolean
  empty?: ReactNode
  children: (close: () => void) => ReactNode
}

interface NewOptionProps {
  typed: string
  onName: (text: string) => void
  onClose: (isNamed: boolean) => void
}
/** A word that is none of the options becomes one, unless Escape takes it back. */
function NewOption({ typed, onName, onClose }: NewOptionProps) {
  const [text, setText] = useState(typed)
  const name = useRef(typed)
  const change = (next: string) => {
    name.current = next
    setText(next)
  }
  const save = () => {
    const wanted = name.current.trim()
    name.current = ''
    if (wanted) onName(wanted)
  }
  useUnmountFlush(useContext(FieldOwnerContext), save)
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Escape') name.current = ''
  }
  const finish = () => {
    const isNamed = name.current.trim() !== ''
    save()
    onClose(isNamed)
  }
  return (
    <div onKeyDownCapture={onKeyDown}>
      <ChoiceSearch label="New option" value={text} onChange={change} onEnter={finish} />
      {text.trim() && <p className={styles.empty}>Press Enter to add it</p>}
    </div>
  )
}

const unknownIn = (options: readonly SelectOption[], text = '') =>
  options.some(({ label }) => label.trim().toLowerCase().startsWith(text.trim().toLowerCase())) ? null : text

function SelectButton(props: SelectButtonProps) {
  const { label, variant, autoFocus, typed, onDone, options, shown, onName, takesMore, empty, children } = props
  /** What was typed and begins no option; null while the rows are all there is. */
  const [unknown, setUnknown] = useState(() => unknownIn(options, typed))
  const [named, setNamed] = useState<string>()
  const button = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(!!autoFocus)
  const close = () => {
    setIsOpen(false)
    setNamed(undefined)
    setUnknown(unknownIn(options))
    onDone?.()
  }
  /** Like any list of choices, it takes the first letter of one, and opens by the arrows, which in a table lead to other cells. */
  const onKeyDown = (event: KeyboardEvent) => {
    if (!isOpen && variant === 'widget' && /^Arrow(Down|Up)$/.test(event.key)) {
      event.preventDefault()
      event.stopPropagation()
      return setIsOpen(true)
    }
    if (isOpen || event.key.length !== 1 || event.key === ' ' || event.ctrlKey || event.metaKey || event.altKey) return
    event.preventDefault()
    event.stopPropagation()
    setNamed(event.key)
    setUnknown(unknownIn(options, event.key))
    setIsOpen(true)
  }
  return (
    <>
      <button
        ref={button}
        type="button"
        className={join(styles.select, variant === 'widget' && styles.framed)}
        aria-label={`${label}: ${shown.map((option) => option.label).join(', ') || 'none'}`}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => (isOpen ? close() : setIsOpen(true))}
        onKeyDown={onKeyDown}
      >
        {shown.length ? shown.map((option) => <OptionChip key={option.id} option={option} />) : <span className={styles.none}>—</span>}
        <SymbolIcon name="expand_more" size={16} className={styles.open} />
      </button>
      {isOpen && (
        <ChoiceList
          anchor={button}
          label={label}
          typed={named ?? typed}
          onClose={close}
          onUnknown={onName ? setUnknown : undefined}
          head={
            onName &&
            unknown !== null && (
              <NewOption
                typed={unknown}
                onName={(text) => {
                  onName(text)
                  setNamed(text)
                }}
                onClose={(isNamed) => (takesMore && isNamed ? setUnknown(null) : close())}
              />
            )
          }
          empty={!(onName && unknown !== null) && empty}
        >
          {children(close)}
        </ChoiceList>
      )}
    </>
  )
}

/** The option of that name, and whether it is a new one. */
function optionNamed(options: readonly SelectOption[], name: string): [SelectOption, added?: SelectOption] {
  const known = options.find(({ label }) => label.trim().toLowerCase() === name.toLowerCase())
  const option = known ?? newOption(name, options.length)
  return known ? [option] : [option, option]
}

export function SingleSelectEditor({ def, value, onCommit, takesOptions, ...rest }: EditorProps<string | null>) {
  const options = def.config.options ?? []
  const name = (text: string) => {
    const [{ id }, added] = optionNamed(options, text)
    onCommit(id, added)
  }
  const choose = (id: string | null, close: () => void) => () => {
    if (id !== value) onCommit(id)
    close()
  }
  return (
    <SelectButton
      {...rest}
      label={def.label}
      options={options}
      shown={options.filter(({ id }) => id === value)}
      onName={takesOptions && name}
    >
      {(close) => (
        <>
          <MenuRow label="(none)" checked={value === null} onClick={choose(null, close)} />
          {options.map((option) => (
            <MenuRow
              key={option.id}
              label={<OptionChip option={option} />}
              checked={option.id === value}
              onClick={choose(option.id, close)}
            />
          ))}
        </>
      )}
    </SelectButton>
  )
}

export function MultiSelectEditor({ def, value, onCommit, takesOptions, ...rest }: EditorProps<string[]>) {
  const options = def.config.options ?? []
  const name = (text: string) => {
    const [{ id }, added] = optionNamed(options, text)
    if (!value.includes(id)) onCommit([...value, id], added)
  }
  const toggle = (id: string) => () => onCommit(value.includes(id) ? value.filter((one) => one !== id) : [...value, id])
  return (
    <SelectButton
      {...rest}
      label={def.label}
      options={options}
      shown={options.filter(({ id }) => value.includes(id))}
      onName={takesOptions && name}
      takesMore
      empty={!options.length && 'No options defined'}
    >
      {() =>
        options.map((option) => (
          <MenuRow key={option.id} label={<OptionChip option={option} />} checked={value.includes(option.id)} onClick={toggle(option.id)} />
        ))
      }
    </SelectButton>
  )
}
