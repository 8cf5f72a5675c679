/*
 * Draws the kernel tree as a sidebar: the kernels with their availability, the parts with the
 * kernel of each, and the assembly's `step` if there is an assembly. It keeps no state and shows
 * just what `tree` holds. A part whose fallbacks lead from `a` to `b` reads "switched a→b".
 */
import type { CadKernelTree as Tree } from '@orvenix/model/cad-bridge'

/** What builds mechanical parts, and what has been built in the project. */
export function CadKernelTree({ tree: { kernels = [], store = {} } }: { tree: Tree }) {
  // With the defaults here and in the parameters, an empty tree still gives both headings and the
  // note that there are no parts. Defaults replace only `undefined`, not null.
  const { parts = [], assembly } = store
  return (
    <aside aria-label="CAD kernels" className="w-52 flex-none overflow-auto border-r border-line p-3 text-sm">
      <h3>Kernels</h3>
      <ul className="mt-1">
        {kernels.map(({ id, label, experimental, available }) => (
          <li key={id} className="flex flex-wrap gap-x-2">
            <span className="flex-1">{label || id}</span>
            {experimental && <span className="text-muted">experimental</span>}
            <span className={available ? 'text-success' : 'text-muted'}>{available ? 'ready' : 'off'}</span>
          </li>
        ))}
      </ul>
      <h3 className="mt-4">Parts</h3>
      {parts.length === 0 && <p className="mt-1 text-muted">No kernel-built parts yet.</p>}
      <ul className="mt-1 grid gap-2 wrap-anywhere">
        {parts.map(({ id, name, kernel, fallbacks = [], reason }) => (
          <li key={id}>
            <b>{name}</b>
            <p className="text-muted">
              kernel {kernel}
              {fallbacks.length > 0 && ` · switched ${fallbacks.map(({ from, to }) => `${from}→${to}`).join(', ')}`}
            </p>
            {reason && <p className="text-muted">{reason}</p>}
          </li>
        ))}
      </ul>
      {assembly && <p className="mt-4 wrap-anywhere">Assembly {assembly.step}</p>}
    </aside>
  )
}
