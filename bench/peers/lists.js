import { useVirtualizer } from '@tanstack/react-virtual'
import { createElement, useRef } from 'react'

/** @param {{ reference: string }[]} items @param {(item: any) => import('react').ReactNode} content @param {object} style */
export function list(items, content, style) {
  function Rows() {
    const frameRef = useRef(null)
    const rows = useVirtualizer({
      count: items.length,
      getScrollElement: () => frameRef.current,
      estimateSize: () => 32,
      overscan: 12,
    })
    return createElement(
      'div',
      { ref: frameRef, style },
      createElement(
        'div',
        { style: { position: 'relative', height: rows.getTotalSize() } },
        rows.getVirtualItems().map(({ key, index, start }) =>
          createElement(
            'div',
            {
              key,
              'data-index': index,
              ref: rows.measureElement,
              className: 'zq-row',
              style: { position: 'absolute', top: 0, transform: `translateY(${start}px)` },
            },
            content(items[index]),
          ),
        ),
      ),
    )
  }
  return createElement(Rows)
}
