/*
 * Holds the tick of the checkbox and saves it as a change of the settings. It doesn't lead on to
 * another screen itself: the parent shows it until the settings say that the choice is complete.
 */
import { usageArchiveChoice } from '@orvenix/model/privacy'
import { useState } from 'react'
import { useChangeSettings } from '../../../data/accessors/service.ts'
import { Button } from '../../kit/button.tsx'
import { StartCard } from './start-card.tsx'

/** Asks a new installation whether it may share usage data. The saved answer opens the way on. */
export function FirstInstallPrivacy() {
  // Starts unticked, so sharing needs a deliberate act. The tick lives here and not in the
  // settings, so it is still set after a failed save and Continue sends the same choice again.
  const [share, setShare] = useState(false)
  // While a save is pending the button is disabled, so a double click can't send two.
  const { mutate, isPending, isError } = useChangeSettings()
  return (
    <StartCard title="Help improve Tallvine">
      <p>
        Share your sessions with us so we can see where Tallvine gets stuck and make it better. This includes your
        conversations and agent activity, past ones too, and can include your prompts and project files. We keep it
        private.
      </p>
      <label className="flex items-center gap-2.5 font-medium">
        <input type="checkbox" checked={share} onChange={(event) => setShare(event.target.checked)} />
        Share usage data to help improve Tallvine
      </label>
      <p className="zq-hint">
        You can turn this off anytime in Settings → Privacy. Turning it off stops future sharing; it doesn't remove what
        was already shared.
      </p>
      {isError && (
        <p role="alert" className="text-danger">
          Could not save your choice. Try again.
        </p>
      )}
      <Button
        variant="primary"
        className="w-full"
        disabled={isPending}
        data-testid="privacy-continue"
        onClick={() => mutate(usageArchiveChoice(share))}
      >
        {isPending ? 'Saving...' : 'Continue'}
      </Button>
    </StartCard>
  )
}
