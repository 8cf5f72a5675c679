import { useCore } from '../../../data/connection/provider.tsx'
import { formatVoiceShortcut, parseVoiceShortcut } from '../../chat/voice/voice-shortcut.ts'
import { shortcutList } from '../../state/shortcut-list.ts'
import type { SectionProps } from './sections.ts'

export function ShortcutsSection({ draft }: SectionProps) {
  const { platform } = useCore().host
  const voice = formatVoiceShortcut(parseVoiceShortcut(draft.voice.pushToTalkShortcut), platform)
  return (
    <table className="w-full">
      <tbody>
        {shortcutList(platform, voice).map(({ keys, label }) => (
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
