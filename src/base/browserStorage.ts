/**
 * Local and session storage that never throw: where the browser refuses them, they read as empty.
 * `write` tells whether the value is really stored.
 */
function guarded(name: 'localStorage' | 'sessionStorage') {
  const storage = () => {
    try {
      return (globalThis as { [store in typeof name]?: Storage })[name] ?? null;
    } catch {
      return null;
    }
  };
  return {
    read(key: string): string | null {
      try {
        return storage()?.getItem(key) ?? null;
      } catch {
        return null;
      }
    },
    write(key: string, value: string): boolean {
      try {
        const target = storage();
        target?.setItem(key, value);
        return Boolean(target);
      } catch {
        return false;
      }
    },
    remove(key: string) {
      try {
        storage()?.removeItem(key);
      } catch {
        // a storage that refuses holds nothing either
      }
    },
    keys(): string[] {
      try {
        return Object.keys(storage() ?? {});
      } catch {
        return [];
      }
    },
    clear() {
      try {
        storage()?.clear();
      } catch {
        // as above
      }
    },
  };
}

/** False where the browser keeps nothing at all for this site. */
export function canStore(): boolean {
  const probe = 'tn.probe';
  const isStored = localStore.write(probe, '1');
  localStore.remove(probe);
  return isStored;
}

export const localStore = guarded('localStorage');
export const sessionStore = guarded('sessionStorage');
