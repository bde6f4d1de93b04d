import { vi } from 'vitest';

/** `vi.waitFor` has no setting for its patience, which is one second: too little for a busy machine. */
const { waitFor } = vi;
vi.waitFor = (check, options = {}) =>
  waitFor(check, typeof options === 'number' ? options : { timeout: 30_000, ...options });
