import { DOWNLOAD_HOST, WIREWRIGHT_MANIFEST_URL } from '@orvenix/common/addresses'
import type { RouterSnapshot } from '@orvenix/model/routers'
import { PinnedRouter, type Settings } from '@orvenix/model/settings'
import {
  useCancelRouterInstall,
  useInstallRouter,
  useRouters,
  useUninstallRouter,
} from '../../../data/accessors/routing.ts'
import { useChangeSettings, useSettings } from '../../../data/accessors/service.ts'
import { Button } from '../../kit/button.tsx'
import { CheckLine } from '../../kit/fields/check-box.tsx'
import { Field } from '../../kit/fields/field.tsx'
import { Badge } from '../../kit/marks.tsx'
import {
  automaticRouters,
  installProgressView,
  isEngine,
  routerUsable,
  stateLabel,
} from '../../routing/runs/router-labels.ts'
import { canRecheck, canUninstall, PRIMARY_LABELS, primaryAction, tone } from './router-actions.ts'
import { SavedText } from './saved-text.tsx'

/**
 * The routers of the core service. Everything here acts at once. Fields wait for a running request without being
 * disabled: whoever works with the keyboard would lose their place.
 */
export function RoutersSection() {
  const { data: settings } = useSettings()
  const routers = useRouters()
  const change = useChangeSettings()
  const install = useInstallRouter()
  const uninstall = useUninstallRouter()
  const cancel = useCancelRouterInstall()
  const isBusy = change.isPending || uninstall.isPending || cancel.isPending
  const names = automaticRouters(routers.data?.routers ?? []).map(({ displayName }) => displayName)
  const preferred = settings ? settings.preferredRouter : routers.data?.preferredRouter

  const failure = routers.error ?? change.error ?? install.error ?? uninstall.error ?? cancel.error
  const save = (changes: Partial<Settings>) => change.mutateAsync(changes).catch(() => {}) // told below

  return (
    <>
      <p className="text-muted">
        {names.length > 0 &&
          `New projects keep today's default: ${names.join(', falling back when it is unavailable or fails to ')}. `}
        Install optional routers here, then pick one as the default or in Routing. Agents pass <code>router</code> on{' '}
        <code>route_run</code>.
      </p>
      {failure && (
        <p role="alert" className="text-danger">
          {failure.message}
        </p>
      )}
      <div className="flex flex-col gap-2 py-3">
        {routers.data?.routers.map((router) => (
          <RouterCard
            key={router.id}
            router={router}
            isDefault={router.id === preferred}
            isBusy={isBusy || (install.isPending && install.variables === router.id)}
            isCancelling={cancel.isPending}
            onInstall={() => install.mutate(router.id)}
            onCancel={() => cancel.mutate(router.id)}
            onUninstall={() => uninstall.mutate(router.id)}
            onChoose={() => {
              const { data: id } = PinnedRouter.safeParse(router.id)
              if (id) change.mutate({ preferredRouter: id })
            }}
          />
        ))}
      </div>
      {preferred && (
        <Button size="sm" disabled={isBusy} onClick={() => change.mutate({ preferredRouter: null })}>
          Use automatic default{names.length > 0 && ` (${names.join(' → ')})`}
        </Button>
      )}
      {settings && (
        <div className="flex flex-col gap-4 py-3">
          <Field
            label="Wirewright manifest URL"
            hint={
              <>
                Weekly binary index. Defaults to the public downloads host (<code>{DOWNLOAD_HOST}/wirewright</code>).
                Env <code>ORVENIX_WIREWRIGHT_MANIFEST_URL</code> overrides this. Asset URLs inside the manifest must
                also be publicly reachable (or set <code>WIREWRIGHT_BIN</code>).
              </>
            }
          >
            <SavedText
              mono
              data-testid="wirewright-manifest-url"
              placeholder={WIREWRIGHT_MANIFEST_URL}
              readOnly={isBusy}
              saved={settings.wirewrightManifestUrl ?? ''}
              onSave={(url) => save({ wirewrightManifestUrl: url || null })}
            />
          </Field>
          <Field
            label="KiCadRoutingTools folder"
            hint={
              <>
                Use your own KiCadRoutingTools build (a folder with <code>src/plugins</code> and <code>venv</code>)
                instead of the installed copy. Empty uses env <code>ORVENIX_KRT_DIR</code>, then the copy installed
                above.
              </>
            }
          >
            <SavedText
              mono
              data-testid="krt-dir"
              placeholder="(installed copy)"
              readOnly={isBusy}
              saved={settings.krtDir ?? ''}
              onSave={(folder) => save({ krtDir: folder || null })}
            />
          </Field>
          <CheckLine
            data-testid="auto-install-engines"
            disabled={isBusy}
            checked={settings.autoInstallEngines}
            onChange={(autoInstallEngines) => change.mutate({ autoInstallEngines })}
            label="Install engines on first use"
            hint={
              <>
                Board tools install KiCadRoutingTools or Wirewright the first time a step needs it (KiCadRoutingTools
                gets its own Python; nothing has to be installed first). Off: they report the missing engine instead.
                {routers.data?.needsEngines === false && ' For now no step needs either of them.'}
              </>
            }
          />
        </div>
      )}
    </>
  )
}

interface CardProps {
  router: RouterSnapshot
  isDefault: boolean
  isBusy: boolean
  isCancelling: boolean
  onInstall: () => void
  onCancel: () => void
  onUninstall: () => void
  onChoose: () => void
}

function RouterCard({ router, isDefault, isBusy, isCancelling, ...act }: CardProps) {
  const { id, displayName, description, strengths, license, version, state, error, notice, runtime } = router
  const progress = installProgressView(router)
  const action = primaryAction(router)
  const run = { install: act.onInstall, uninstall: act.onUninstall, cancel: act.onCancel }
  const needsHint = (!router.ready || router.overriddenBy) && state !== 'bundled' && state !== 'installing'
  return (
    <section aria-label={displayName} className="zq-card flex flex-wrap items-start gap-3 p-4">
      <div className="flex min-w-60 flex-1 flex-col gap-1">
        <header className="flex flex-wrap items-center gap-2">
          <h3>{displayName}</h3>
          <Badge tone={tone(router)}>{stateLabel(router)}</Badge>
          {isDefault && <Badge tone="accent">default</Badge>}
        </header>
        <p>{description}</p>
        <ul className="list-disc ps-5 text-muted">
          {strengths.map((strength) => (
            <li key={strength}>{strength}</li>
          ))}
        </ul>
        <small className="text-muted">{[license, version].filter(Boolean).join(' · ')}</small>
        {error && (
          <p role="alert" data-testid={`router-error-${id}`} className="text-danger">
            {state === 'failed' ? 'Install failed: ' : 'Last error: '}
            {error}
          </p>
        )}
        {notice && (
          <p data-testid={`router-notice-${id}`} className="text-warning">
            {notice}
          </p>
        )}
        {router.ready && !routerUsable(router) && (
          <p className="text-warning">{runtime?.reason ?? 'The active PCB backend could not verify this engine.'}</p>
        )}
        {needsHint && <p className="text-muted">{router.installHint}</p>}
        {progress && (
          <div className="flex flex-col gap-1 pt-1">
            <progress
              data-testid={`router-progress-${id}`}
              aria-label={`${displayName} install progress`}
              max={100}
              value={progress.fraction === null ? undefined : Math.round(progress.fraction * 100)}
              className="w-full"
            />
            <small>{progress.text}</small>
          </div>
        )}
      </div>
      <div className="flex flex-wrap gap-2">
        {!isEngine(router) && (
          <Button size="sm" disabled={isBusy || isDefault || !routerUsable(router)} onClick={act.onChoose}>
            {isDefault ? 'Default' : 'Set default'}
          </Button>
        )}
        {canRecheck(router) && (
          <Button size="sm" disabled={isBusy} onClick={act.onInstall}>
            {isEngine(router) ? 'Reinstall' : 'Check for binary'}
          </Button>
        )}
        {canUninstall(router) && state === 'failed' && (
          <Button size="sm" disabled={isBusy} onClick={act.onUninstall}>
            Clear error
          </Button>
        )}
        {action && (
          <Button
            size="sm"
            variant={action === 'uninstall' ? 'danger' : notice ? 'secondary' : 'primary'}
            disabled={action === 'cancel' ? isCancelling : isBusy}
            onClick={run[action]}
          >
            {action === 'install' && state === 'failed' ? 'Retry' : PRIMARY_LABELS[action]}
          </Button>
        )}
      </div>
    </section>
  )
}
