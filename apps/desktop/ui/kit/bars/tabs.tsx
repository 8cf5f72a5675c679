/*
 * Draws a row of tabs and leaves the choice to the caller: a click or a key only reports an id,
 * and another tab is marked once `value` has changed. The row is one tab stop, and keys move the
 * choice and the focus together. After each change of `value` the row scrolls until the chosen tab
 * is in sight.
 */
import { type ComponentProps, useLayoutEffect, useRef } from 'react'
import { cn } from '../cn.ts'
import { Icon, type IconName } from '../icon.tsx'
import { tabDestination } from '../focus/tab-stops.ts'
import { useTooltip } from '../popups/tooltip.tsx'

export interface TabItem<Id extends string = string> {
  id: Id
  label: string
  icon?: IconName
  hint?: string | undefined
}

interface TabsProps<Id extends string> {
  label?: string
  disabled?: boolean
  tabs: readonly TabItem<Id>[]
  value: Id | null | undefined
  onChange: (id: Id) => void
  className?: string
  variant?: 'pills' | 'underline'
}

export function Tabs<Id extends string>(props: TabsProps<Id>) {
  const { label, disabled, tabs, value, onChange, className, variant = 'pills' } = props
  const underline = variant === 'underline'
  // With no value, or one that no tab has, the first tab takes the stop. Otherwise Tab couldn't
  // reach the row.
  const stop = tabs.find((tab) => tab.id === value) ?? tabs[0]
  const listRef = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const list = listRef.current!
    const chosen = list.querySelector('[aria-selected="true"]')?.getBoundingClientRect()
    const { left, right } = list.getBoundingClientRect()
    // At most one of the two terms counts while the tab fits: in a row from 0 to 200, a tab from
    // 180 to 240 scrolls it by 40.
    if (chosen) list.scrollLeft += Math.min(0, chosen.left - left) + Math.max(0, chosen.right - right)
  }, [value])
  return (
    <div
      ref={listRef}
      role="tablist"
      aria-label={label}
      className={cn('zq-tabs', underline && 'zq-tabs-underline', className)}
    >
      {tabs.map((tab, index) => (
        <Tab
          key={tab.id}
          tab={tab}
          disabled={disabled}
          aria-selected={tab.id === value}
          tabIndex={tab === stop ? 0 : -1}
          className={cn('zq-tab', underline && 'zq-underline-tab')}
          onClick={() => onChange(tab.id)}
          onKeyDown={(event) => {
            const target = tabDestination(event.key, index, tabs.length)
            const next = target === undefined ? undefined : tabs[target]
            // Other keys keep what they do in the browser.
            if (target === undefined || !next) return
            event.preventDefault()
            onChange(next.id)
            event.currentTarget.parentElement?.querySelectorAll<HTMLElement>('[role="tab"]')[target]?.focus()
          }}
        />
      ))}
    </div>
  )
}

function Tab({ tab, ...rest }: ComponentProps<'button'> & { tab: TabItem }) {
  const [tip, tipLabel] = useTooltip({ text: tab.hint })
  return (
    <button {...tip} {...rest} type="button" role="tab" data-testid={`tab-${tab.id}`}>
      {tab.icon && <Icon name={tab.icon} aria-hidden />}
      {tab.label}
      {tipLabel}
    </button>
  )
}
