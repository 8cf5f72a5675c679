import { useCore } from '../../../data/connection/provider.tsx'
import { shortcutList } from '../../state/shortcut-list.ts'

export function ShortcutsSection() {
  const { platform } = useCore().host
  return (
    <table className="w-full">
      <tbody>
        {shortcutList(platform).map(({ keys, label }) => (
          <tr key={label} className="border-b border-line last:border-b-0">
            <th scope="row" className="w-44 py-2 text-start font-mono font-normal">
              {keys}
            </th>
            <td className="py-2">{label}</td>
          </tr>
        ))}
      </tbody>
    </table>
  )
}
