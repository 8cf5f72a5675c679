/*
 * Shows the choice of what goes into the review ZIP, the files that result from it, and the button
 * that makes it. It keeps no state: options come from the caller, and a changed tick goes back up
 * as a new object. From that the hook behind `content` works out a new list of files, which comes
 * back down for the status line and the disclosure.
 */
import { Button } from '../../kit/button.tsx'
import { CheckLine } from '../../kit/fields/check-box.tsx'
import { Disclosure } from '../../kit/disclosure.tsx'
import { Spinner } from '../../kit/marks.tsx'
import type { ReviewPackageOptions } from '../../outputs/saved/download-selection.ts'
import type { ReviewPackage } from './use-review-package.ts'

/**
 * The Record type makes the compiler ask for a label for each option. The order of the keys is the
 * order of the check boxes.
 */
const CHOICES: Record<keyof ReviewPackageOptions, string> = {
  outputs: 'Saved images, videos, models and exports',
  sources: 'Native design sources and local libraries',
  notes: 'Project notes and comments',
  checks: 'Saved checks and revision comparisons',
}

interface Props {
  /**
   * Comes from the dialog around this view, which needs the same isBusy and error for its own
   * buttons and notice.
   */
  content: ReviewPackage
  options: ReviewPackageOptions
  /**
   * Gets the full set, not just the change: ticking the sources on the default options passes all
   * four as true.
   */
  setOptions: (options: ReviewPackageOptions) => void
}

/** Chooses what goes into the review package, and makes it. */
export function PackageView({ content, options, setOptions }: Props) {
  // The status line asks isReady first and hasFailed second, so "Checking…" appears only when
  // neither holds. The retry button depends on hasFailed alone. An empty list keeps the download
  // disabled even when the check is done.
  const { files, isReady, hasFailed, isBusy, download, recheck } = content
  return (
    <section className="grid gap-4">
      <div>
        <h3 className="text-md">Download a review package</h3>
        <p className="text-muted">
          Choose the saved files to include in one ZIP. Share the downloaded file using your usual channel.
        </p>
      </div>
      <div className="grid gap-2">
        {(Object.keys(CHOICES) as (keyof ReviewPackageOptions)[]).map((choice) => (
          <CheckLine
            key={choice}
            label={CHOICES[choice]}
            checked={options[choice]}
            disabled={isBusy}
            onChange={(isChosen) => setOptions({ ...options, [choice]: isChosen })}
          />
        ))}
      </div>
      <div>
        <p role="status">
          {isReady
            ? `${files.length} saved files · Project definition included`
            : hasFailed
              ? 'Project files or board ownership could not be checked.'
              : 'Checking project files and board ownership…'}
        </p>
        <Disclosure label="Included files" badge={files.length} variant="compact" lazy>
          <ul className="zq-ref max-h-48 overflow-auto text-sm wrap-anywhere select-text" tabIndex={0}>
            {files.map(({ path }) => (
              <li key={path}>{path}</li>
            ))}
          </ul>
        </Disclosure>
      </div>
      <p className="zq-hint">
        External libraries and model dependencies may be missing. Packaging files does not establish freshness,
        compatibility or validation.
      </p>
      <div className="flex flex-wrap gap-2">
        {hasFailed && <Button onClick={recheck}>Retry file check</Button>}
        <Button variant="primary" disabled={!isReady || isBusy || files.length === 0} onClick={() => void download()}>
          {isBusy && <Spinner aria-hidden />}
          {isBusy ? 'Preparing ZIP…' : 'Download review ZIP'}
        </Button>
      </div>
    </section>
  )
}
