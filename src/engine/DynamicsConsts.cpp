#include "engine/DynamicsConsts.h"

namespace vornask {

constinit const TSignInApplication SignInApplication{VORNASK_CLIENT_ID, VORNASK_CLIENT_SECRET};

}  // namespace vornask
