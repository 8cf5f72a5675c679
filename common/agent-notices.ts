/**
 * The opening words with which an agent says that it runs with the user's own settings. Each run repeats the notice;
 * the conversation knows it by these words and shows it once.
 */
export const SHARED_SETTINGS_NOTICE = 'Windows denied a Codex overlay symlink (EPERM).'
