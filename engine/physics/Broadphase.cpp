/*
 * Finds the overlapping pairs: reinserts one leaf of the tree of moving things, settles what
 * stayed put into the other tree, then drops pairs whose bounds have parted.
 */
#include "engine/physics/Broadphase.h"

namespace engine {

void Broadphase::calculateOverlappingPairs(btDispatcher* dispatcher) {
  if (btDbvtNode* leaf = m_sets[0].m_root) {  // improve the tree leaf by leaf
    // The bits of `m_opath` choose the child at each level, and it counts up with each call, so
    // the calls reach different leaves: 5, binary 101, goes to children 1, 0, 1.
    for (unsigned path = m_sets[0].m_opath++; leaf->isinternal(); path >>= 1)
      leaf = leaf->childs[path & 1];
    m_sets[0].update(leaf);
  }
  m_stageCurrent = (m_stageCurrent + 1) % STAGECOUNT;
  while (btDbvtProxy* still = m_stageRoots[m_stageCurrent]) Settle(*still);
  RemoveOldPairs(dispatcher);
  performDeferredRemoval(dispatcher);
}

/// Moves what hasn't moved for a while into the tree of still things.
void Broadphase::Settle(btDbvtProxy& proxy) {
  // Looked up before `stage` changes below, since that names the list the proxy still hangs in.
  btDbvtProxy*& root = m_stageRoots[proxy.stage];
  (proxy.links[0] ? proxy.links[0]->links[1] : root) = proxy.links[1];
  if (proxy.links[1]) proxy.links[1]->links[0] = proxy.links[0];
  btDbvtProxy*& stillRoot = m_stageRoots[STAGECOUNT];
  proxy.links[0] = nullptr;
  proxy.links[1] = stillRoot;
  if (stillRoot) stillRoot->links[0] = &proxy;
  stillRoot = &proxy;

  m_sets[0].remove(proxy.leaf);
  proxy.leaf = m_sets[1].insert(btDbvtVolume::FromMM(proxy.m_aabbMin, proxy.m_aabbMax), &proxy);
  proxy.stage = STAGECOUNT;
  m_needcleanup = true;
}

void Broadphase::RemoveOldPairs(btDispatcher* dispatcher) {
  if (!m_needcleanup) return;
  m_needcleanup = false;
  btBroadphasePairArray& pairs = m_paircache->getOverlappingPairArray();
  // Backwards, because Bullet's hashed pair cache fills a gap with the last pair, which has then
  // been looked at already.
  for (int i = pairs.size() - 1; i >= 0; --i) {
    auto* a = static_cast<btDbvtProxy*>(pairs[i].m_pProxy0);
    auto* b = static_cast<btDbvtProxy*>(pairs[i].m_pProxy1);
    if (!Intersect(a->leaf->volume, b->leaf->volume))
      m_paircache->removeOverlappingPair(a, b, dispatcher);
  }
}

}  // namespace engine
